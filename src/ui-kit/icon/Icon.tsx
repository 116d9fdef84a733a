import type { CSSProperties, HTMLAttributes } from 'react';
import { classNames } from '../class-names';
import { type Glyph, glyphs } from './glyphs';

/** The name of a picture; a file's kind ("format-" and its type) may be one that has none. */
export type IconType = keyof typeof glyphs | `format-${string}`;

export interface IconProps extends HTMLAttributes<HTMLElement> {
  type?: IconType;
  /** Side of the box in pixels. */
  size?: number;
  color?: string;
  /** Drawn to the edge of its box, where large icons otherwise keep a margin. */
  fillsBox?: boolean;
  /** A light ground while the pointer is over it. */
  hover?: boolean;
  /** The same, as a round target of 32 pixels around the icon. */
  iconhover?: boolean;
}

/** Their look says something by itself: the style sheet colours them, callers don't. */
const PICTURES = new Set<IconType>([
  'recording',
  'share-screen',
  'checked',
  'authorized-operate',
  'authorized-un-operate',
  'un-authorized-operate',
  'un-authorized-un-operate',
]);

/** From this size on, the drawing keeps a margin inside its box. */
const ROOMY_SIZE = 24;

const drawing = (type: IconType | undefined, hasMargin: boolean) => {
  const Drawing: Glyph | undefined = type && (glyphs as Record<string, Glyph>)[type];
  if (!Drawing) return null;
  return (
    <Drawing
      width="1em"
      height="1em"
      viewBox={hasMargin ? '-4 -4 32 32' : '0 0 24 24'}
      fill="none"
      stroke="currentColor"
      strokeWidth={1.75}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden
    />
  );
};

/** One of the kit's pictures. With a click handler it is a button: give it an `aria-label` then. */
export function Icon({
  type,
  size = ROOMY_SIZE,
  color,
  style,
  fillsBox = type === 'loading',
  hover,
  iconhover,
  className,
  ...rest
}: IconProps) {
  const isPicture = type && PICTURES.has(type);
  const look: CSSProperties | undefined = isPicture ? undefined : { color, fontSize: size, ...style };
  const Element = rest.onClick ? 'button' : 'i';
  const icon = (
    <Element
      {...(rest.onClick && { type: 'button' })}
      {...rest}
      className={classNames(
        'icon-box iconfont',
        type && `icon-${type}`,
        className,
        hover && 'icon-box-hover hover',
      )}
      style={look}
    >
      {drawing(type, size >= ROOMY_SIZE && !fillsBox)}
    </Element>
  );
  return iconhover ? <span className="icon-hover">{icon}</span> : icon;
}
