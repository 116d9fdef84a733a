/*
 * Turns the fill elements of a slide into objects that the renderer can ask for a colour.
 * `FillOrLineFillReader` picks the class by the element's name; solid and pattern fills become a
 * plain `Color`, the others a rich fill. A rich fill answers `rgb` and `hsl` through its `plain`
 * fill, so callers that can only use a colour needn't know the kind. `None` and `UNDEFINED` have
 * the same channels, so code that must tell "no fill" from "not given" has to compare the objects
 * themselves.
 */
import { TagOrExpr, type PartKind, type XMLNode } from '../xml';
import { Color, None, UNDEFINED, type HSL, type RGB } from './color';
import { COLOR, getColor } from './read-color';
import type { ThemeContext } from './slide-parts';
import { parseSTPercentage, STPercentage100, toDeg } from './units';

export type Fill = Color | GradientColor | ImageFill | GroupFill;

/**
 * `p:blipFill` is not among them, though the reader accepts it when it is passed in directly.
 */
export const FILL = new TagOrExpr(
  'a:noFill',
  'a:solidFill',
  'a:gradFill',
  'a:blipFill',
  'a:grpFill',
  'a:pattFill',
);

export interface Insets {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** The `l`, `t`, `r` and `b` of an element, as shares of a box. */
export function insetsOf(element: XMLNode | undefined): Insets {
  // A missing element or attribute counts as 0, so without any insets the whole box remains; 25000
  // gives 0.25.
  const share = (name: string) => parseSTPercentage(element?.attr.getNumber(name, 0) ?? 0);
  return { left: share('l'), top: share('t'), right: share('r'), bottom: share('b') };
}

/** A fill that is more than a colour, and stands for one where only a colour will do. */
abstract class RichFill {
  /**
   * May be a rich fill itself: a group filled with a gradient passes the question on, and the
   * gradient answers with its first stop.
   */
  protected abstract get plain(): Fill;

  rgb(): RGB {
    return this.plain.rgb();
  }

  hsl(): HSL {
    return this.plain.hsl();
  }
}

export class GroupFill extends RichFill {
  /**
   * Transparent until `setFillColor` is called, because the `a:grpFill` element itself doesn't say
   * what the group is filled with.
   */
  fillColor: Fill = None;

  protected get plain(): Fill {
    return this.fillColor;
  }

  setFillColor(fill: Fill): void {
    this.fillColor = fill;
  }
}

export class ImageFill extends RichFill {
  readonly resId: string;
  /** The part whose relationships know `resId`: a fill may come from the layout or the theme. */
  readonly resourceType: PartKind;
  readonly tile: boolean;
  readonly alphaModFix: number;

  /** `colorOf` reads the colours of the picture's effects. */
  constructor(
    readonly blipFill: XMLNode,
    readonly colorOf: (element: XMLNode | undefined) => Color | undefined = () => undefined,
  ) {
    super();
    const blip = blipFill.childElementOptional('a:blip');
    const amount = blip?.childElementOptional('a:alphaModFix')?.attr.getNumberOptional('amt');
    this.resId = blip?.attr.getStringOptional('r:embed') ?? '';
    this.resourceType = blipFill.runtime.kind;
    this.tile = blipFill.hasChildElementWithName('a:tile');
    this.alphaModFix = parseSTPercentage(amount || STPercentage100);
  }

  /**
   * A picture has no single colour, so as a colour it is white with alpha 0.
   */
  protected get plain(): Fill {
    return None;
  }

  getResId(): string {
    return this.resId;
  }

  getAlphaModFix(): number {
    return this.alphaModFix;
  }
}

export class GradientColor extends RichFill {
  readonly colors: { stop: number; color: Color }[];
  /** Degrees, clockwise from "to the right". */
  readonly rotation: number;
  /** The angle is meant for a square, and is stretched with the shape. */
  readonly scaled: boolean;
  readonly rotWithShape: boolean;
  readonly path?: { path: string; fillToRect: Insets };

  constructor(gradFill: XMLNode, themeContext: ThemeContext, placeHolderColor?: XMLNode) {
    super();
    const stops = gradFill.childElementOptional('a:gsLst')?.elementsWithName('a:gs') ?? [];
    // Sorted because a file may list its stops in any order, while `plain` takes the first one.
    // Stops at 100000 and 0 become 0 and 1, and the colour at 0 then speaks for the gradient. An
    // unreadable colour keeps its stop, as `UNDEFINED`.
    this.colors = stops
      .map((stop) => ({
        stop: parseSTPercentage(stop.attr.getNumber('pos', 0)),
        color: getColor(stop.childElementOptional(COLOR), themeContext, placeHolderColor) ?? UNDEFINED,
      }))
      .sort((one, other) => one.stop - other.stop);
    // Without `a:lin` the angle is 0 and not scaled. The file counts in 60000ths of a degree, so
    // 5400000 is 90 degrees, which is downwards.
    const linear = gradFill.childElementOptional('a:lin')?.attr;
    this.rotation = toDeg(linear?.getNumber('ang', 0) ?? 0);
    this.scaled = linear?.getBoolean('scaled', false) ?? false;
    this.rotWithShape = gradFill.attr.getBoolean('rotWithShape', true);
    const path = gradFill.childElementOptional('a:path');
    // Stays undefined for a linear gradient, and that is how users of this class tell the two
    // forms apart.
    this.path = path && {
      path: path.attr.getString('path', 'circle'),
      fillToRect: insetsOf(path.childElementOptional('a:fillToRect')),
    };
  }

  protected get plain(): Fill {
    return this.colors[0]?.color ?? None;
  }

  getColors(): GradientColor['colors'] {
    return this.colors;
  }

  getRotation(): number {
    return this.rotation;
  }

  getGradientPath(): GradientColor['path'] {
    return this.path;
  }
}

export class FillOrLineFillReader {
  /**
   * The colour element of a style reference, put in wherever a fill asks for "phClr".
   */
  constructor(private readonly placeHolderColor?: XMLNode) {}

  read(fill: XMLNode | undefined, themeContext: ThemeContext): Fill {
    // Binds theme and placeholder colour once; an `ImageFill` keeps this function to read the
    // colours of its effects later.
    const colorOf = (element?: XMLNode) => getColor(element, themeContext, this.placeHolderColor);
    switch (fill?.name) {
      case 'a:noFill':
        return None;
      case 'a:solidFill':
        // A colour that can't be read counts as not given, not as an explicit wish for no fill.
        return colorOf(fill.childElementOptional(COLOR)) ?? UNDEFINED;
      case 'a:pattFill':
        // A pattern is reduced to its foreground colour.
        return colorOf(fill.childElementOptional('a:fgClr', COLOR)) ?? UNDEFINED;
      case 'a:gradFill':
        return new GradientColor(fill, themeContext, this.placeHolderColor);
      case 'a:blipFill':
      case 'p:blipFill': {
        const image = new ImageFill(fill, colorOf);
        // Without an `r:embed` there is no picture to look up, so the result is the same as for
        // `a:noFill`.
        return image.resId ? image : None;
      }
      case 'a:grpFill':
        return new GroupFill();
      default:
        return UNDEFINED;
    }
  }
}

/** The CSS colour that a fill stands for. */
export function ensureColor(fill: Fill | undefined): string {
  // Pictures are caught here, before `rgb` would make them a transparent white. A gradient gets
  // through and is written as its first stop.
  if (!fill || fill instanceof ImageFill) return 'none';
  const { r, g, b, a } = fill.rgb();
  return new Color(r, g, b, a).toString();
}

/**
 * Alpha is checked for a plain colour alone; a gradient, picture or group counts as visible
 * whatever its colours are.
 */
export const isInvisible = (fill: Fill | undefined): boolean => !fill || (fill instanceof Color && !fill.a);
