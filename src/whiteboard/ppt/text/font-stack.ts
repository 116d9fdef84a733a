import { cssString, DefaultFonts, hasUserFont, loadFont } from '../document';
import type { UserFonts } from '../style';
import { isResized, resizedFor } from './resized-fonts';

const SANS = ['Arial', 'Liberation Sans'];
const SERIF = ['Times New Roman', 'Liberation Serif'];
const MONO = ['Courier New', 'Liberation Mono'];
const HEI = ['Microsoft YaHei', 'PingFang SC', 'Noto Sans CJK SC'];

/** What stands in for a font that a machine lacks: first those of the same measure, so that lines break alike. */
const STAND_INS: [RegExp, string[]][] = [
  [/^calibri/i, ['Calibri', 'Carlito', resizedFor('Calibri')]],
  [/^cambria/i, ['Cambria', 'Caladea', ...SERIF]],
  [/^arial narrow/i, ['Liberation Sans Narrow']],
  [/^(arial|helvetica)$/i, SANS],
  [/^consolas$/i, [resizedFor('Consolas'), ...MONO]],
  [/courier|consol|menlo|monaco|\b(mono|code)\b/i, MONO],
  [/^century gothic/i, ['URW Gothic', resizedFor('Century Gothic')]],
  [/^gill sans( mt)?$/i, ['Gill Sans MT', 'Gill Sans']],
  [/^georgia/i, ['Gelasio', ...SERIF]],
  [/palatino|antiqua/i, ['Palatino Linotype', 'Palatino', 'P052', resizedFor('Palatino'), ...SERIF]],
  [/^bookman/i, ['Bookman Old Style', 'URW Bookman', resizedFor('Bookman Old Style'), ...SERIF]],
  [/^century( school.*)?$/i, ['Century Schoolbook', 'C059', resizedFor('Century Schoolbook'), ...SERIF]],
  [/^times|garamond|baskerville|constantia/i, SERIF],
];

const EAST_ASIAN_STAND_INS: [RegExp, string[]][] = [
  [/[楷魏]|kai/i, ['KaiTi', 'Kaiti SC', 'STKaiti']],
  [/[宋明]|song|simsun|ming/i, ['SimSun', 'Songti SC', 'Noto Serif CJK SC']],
  [/黑|等线|hei|han-sans|dengxian/i, HEI],
];

const standIns = (family: string, table: [RegExp, string[]][]) =>
  table.find(([pattern]) => pattern.test(family))?.[1] ?? [];

let ruler: CanvasRenderingContext2D | null | undefined;

function measure(text: string, font: string): TextMetrics | undefined {
  ruler ??= document.createElement('canvas').getContext('2d');
  if (ruler) ruler.font = font;
  return ruler?.measureText(text);
}

/** Pixels, in a font as CSS writes it. */
export const textWidth = (text: string, font: string): number => measure(text, font)?.width ?? 0;

/** Pixels. Browsers round a font's measures, so they are taken large. */
const MEASURED_SIZE = 1000;
const baselines = new Map<string, number>();

/** How far below the middle of a line CSS puts the baseline of these fonts, as a share of the font size. */
export function baselineBelowMiddle(families: string): number {
  if (!baselines.has(families)) {
    const metrics = measure(' ', `${MEASURED_SIZE}px ${families}`);
    const offset = metrics ? (metrics.fontBoundingBoxAscent - metrics.fontBoundingBoxDescent) / 2 : 0;
    baselines.set(families, offset / MEASURED_SIZE);
  }
  return baselines.get(families)!;
}

const SAMPLE = 'mmmwwwlli01';

const isInstalled = (family: string) =>
  textWidth(SAMPLE, `72px ${cssString(family)}, monospace`) ===
  textWidth(SAMPLE, `72px ${cssString(family)}, serif`);

const asked = new Set<string>();

/** The host's fonts are always taken; the CDN is only asked for a font when none of its own measure is here. */
function askFor(family: string, userFonts: UserFonts | undefined): void {
  const fromHost = hasUserFont(family, userFonts);
  const key = `${fromHost} ${family}`;
  if (!family || !(fromHost || Object.hasOwn(DefaultFonts, family)) || asked.has(key)) return;
  asked.add(key);
  const alike = [family, ...standIns(family, [...STAND_INS, ...EAST_ASIAN_STAND_INS])];
  if (fromHost || !alike.some((name) => !isResized(name) && isInstalled(name)))
    void loadFont(family, userFonts);
}

/** The value of `font-family` for a run. Latin letters never fall through to the East Asian font. */
export function fontStack(latin: string, eastAsian: string, userFonts?: UserFonts): string {
  askFor(latin, userFonts);
  askFor(eastAsian, userFonts);
  const families = [
    latin,
    ...standIns(latin, STAND_INS),
    ...SANS,
    eastAsian,
    ...standIns(eastAsian, EAST_ASIAN_STAND_INS),
  ];
  return [...new Set(families.filter(Boolean).map(cssString)), 'sans-serif'].join(', ');
}
