import { isValidElement } from 'react';

type Props = Record<string, unknown>;

const isSame = (one: unknown, other: unknown): boolean => {
  if (Array.isArray(one) && Array.isArray(other))
    return one.length === other.length && one.every((part, index) => isSame(part, other[index]));
  if (isValidElement<Props>(one) && isValidElement<Props>(other))
    return one.type === other.type && one.key === other.key && isSameTile(one.props, other.props);
  return Object.is(one, other);
};

/**
 * Whether a tile would be drawn as it is. Whoever shows a row of tiles makes all their views anew when one voice
 * changes its level: what a view consists of counts, not that it is another object.
 */
export const isSameTile = (one: object, other: object): boolean => {
  const before = Object.entries(one);
  const now: Props = { ...other };
  return (
    before.length === Object.keys(now).length &&
    before.every(([name, value]) => name in now && isSame(value, now[name]))
  );
};
