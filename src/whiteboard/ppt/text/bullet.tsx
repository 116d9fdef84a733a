/*
 * Draws the marker in front of a paragraph: a number, a character or a picture. Bullet takes its
 * look from the paragraph's own bullet settings and falls back to the first run, while bulletSize
 * settles the size in points.
 */
import type { CSSProperties } from 'react';
import { HtmlPicture } from '../../display/index';
import type { ResourceLoader } from '../document';
import { clamp, ensureColor, FontToPt, parseSTPercentage, partsOf, toPt } from '../style';
import type { BodyStyle, ParagraphStyle, RunStyle } from '../style';
import { autoNumberBulletChar } from './numbering';
import { familyOf, sizeOf } from './run-style';
import { withUnicodeSigns } from '../../../base/symbol-fonts';

/** A picture is as high as a capital letter. */
const PICTURE_HEIGHT = '0.7em';

interface BulletProps {
  paragraph: ParagraphStyle;
  body: BodyStyle;
  /** The paragraph's first run, which the bullet follows unless it has its own look. */
  sample: RunStyle;
  /**
   * Its presence alone makes the bullet a numbered one, which also follows the sample's font,
   * weight and slant.
   */
  number?: number;
  resourceLoader: ResourceLoader;
}

/** Points. */
function bulletSize({ paragraph: { bulletSize: own }, sample, body }: BulletProps): number {
  const value = own?.attr.getNumberOptional('val');
  // Without a size of its own the bullet is as large as the text. Otherwise the size is absolute
  // or a share of the text's, held between 0.25 and 4: a share of 0.1 beside 20pt text gives 5pt,
  // not 2pt.
  if (value === undefined) return sizeOf(sample, body);
  if (own?.name === 'a:buSzPts') return (value / FontToPt) * body.fontScale;
  return sizeOf(sample, body) * clamp(parseSTPercentage(value), 0.25, 4);
}

/** Fills the hanging indent; a wider one pushes the text on. */
export function Bullet(props: BulletProps) {
  const { paragraph, sample, number, resourceLoader } = props;
  const { bullet, bulletFont } = paragraph;
  if (!bullet || bullet.name === 'a:buNone') return null;
  const numbered = number !== undefined;
  const fontType = numbered ? sample.fontType : (bulletFont ?? sample.fontType);
  // The indent and alignments are reset because an inline block inherits them from the paragraph.
  // The line height of 0 keeps a large bullet from pushing the line apart.
  const style: CSSProperties = {
    display: 'inline-block',
    minInlineSize: toPt(Math.max(-paragraph.indent, 0)),
    textIndent: 0,
    textAlign: 'start',
    textAlignLast: 'auto',
    whiteSpace: 'pre',
    lineHeight: 0,
    fontFamily: familyOf({ ...sample, fontType }, partsOf(bullet).userFonts),
    fontSize: `${bulletSize(props)}pt`,
    fontWeight: numbered && sample.bold ? 700 : 400,
    fontStyle: numbered && sample.italic ? 'italic' : 'normal',
    color: ensureColor(paragraph.bulletColor ?? sample.color),
  };
  // Without a URL the bullet falls back to text, and a bullet that has no character either shows
  // '•'.
  const picture = bullet.childElementOptional('a:blip')?.attr.getStringOptional('r:embed');
  const url = picture && resourceLoader.loadURL(bullet.runtime.kind, picture);
  const text = numbered
    ? autoNumberBulletChar(number, bullet.attr.getString('type', ''))
    : withUnicodeSigns(bullet.attr.getString('char', '•'), fontType);
  return (
    <span style={style}>
      {url ? <HtmlPicture address={() => url} style={{ display: 'inline', height: PICTURE_HEIGHT }} /> : text}
    </span>
  );
}
