import type { Attribute } from '../../wire/rtm';
import { isValidId } from '../foundation/ids';

export interface ChannelAttribute {
  value: string;
  lastUpdateUserId: string;
  /** Ms. */
  lastUpdateTs: number;
}

export type ChannelAttributes = Record<string, ChannelAttribute>;

/** From an answer or a notice. Nothing is believed from the first record on that names no author. */
export function readChannelAttributes(records: Attribute[]): ChannelAttributes {
  const broken = records.findIndex(({ origin }) => !isValidId(origin));
  return Object.fromEntries(
    records
      .slice(0, broken < 0 ? undefined : broken)
      .map(({ key, value, origin, ms }) => [
        key,
        { value, lastUpdateUserId: origin, lastUpdateTs: Number(ms) },
      ]),
  );
}
