/*
 * Shows an icon for a file's kind by putting "format-" before it and picking a colour from a
 * table; a kind unknown to both gives an empty box without a colour of its own.
 */
import { classNames } from '../class-names';
import { Icon, type IconProps } from './Icon';

const COLORS: Record<string, string> = {
  ppt: '#F6B081',
  word: '#96CBE1',
  excel: '#A6DDBF',
  audio: '#6C82D1',
  video: '#A8ABE9',
  pdf: '#A3C3DE',
  image: '#A3F2E6',
};

/** The kind of a file, on a tile of its colour. */
export function IconBox({
  iconType,
  className,
  ...rest
}: { iconType: string } & Omit<IconProps, 'type' | 'color'>) {
  // The size comes before the caller's props and can be replaced by them; type and colour come
  // after and can't.
  return (
    <Icon
      size={20}
      {...rest}
      type={`format-${iconType}`}
      color={COLORS[iconType]}
      className={classNames('file-icon', className)}
    />
  );
}
