/**
 * Text as a conversion service laid it out: every line broken, every run measured. Numbers are CSS pixels.
 * A package that has it says `"wrap": true` in its info.json and keeps it in "wrap/wrap{N}.json".
 */

export enum TextAlign {
  r = 'r',
  l = 'l',
  crl = 'ctr',
  dist = 'dist',
  just = 'just',
}

export interface WrapRun {
  text?: string;
  prop: {
    width?: number;
    lineSpacing?: number;
    size?: number;
    font?: string;
    /** "#RRGGBBAA" or any CSS colour. */
    fillType?: { color?: string };
    underLine?: boolean;
    strikeThrough?: boolean;
    /** A share of the size; above 0 raises. */
    baseline?: number;
    italic?: boolean;
    bold?: boolean;
    kerning?: number;
    highlightColor?: string;
  };
}

export interface WrapBullet {
  character?: string;
  autoNumber?: number | boolean;
  autoNumberType?: string;
  color?: string;
  colorFollowText?: boolean;
  font?: string;
  fontFollowText?: boolean;
  size?: number;
  sizeFollowText?: boolean;
}

export interface WrapParagraph {
  prop: {
    align?: `${TextAlign}`;
    bulletChar?: WrapBullet;
    indent?: number;
    marginLeft?: number;
    marginRight?: number;
    spaceBefore?: number;
    spaceAfter?: number;
  };
  lines: WrapRun[][];
  runs: Pick<WrapRun, 'text'>[];
  endParagraphRunProp?: { lineSpacing?: number; size?: number };
}

export interface WrapTextBody {
  prop: { width: number; height: number };
  paragraphs: WrapParagraph[];
}

export interface WrapShape {
  prop?: { specialShape?: boolean };
  /** "0" for a shape's body, "row-column" for a cell's. */
  textBodyMap?: Record<string, WrapTextBody | undefined>;
}

/** By layer: "master", "layout", "slide". */
export type WrapResource = Record<string, { shapes?: Record<string, WrapShape | undefined> } | undefined>;
