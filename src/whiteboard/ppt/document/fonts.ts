import { hosts } from '../../../wire/settings';
import type { UserFonts } from '../style';

export const FontFaceSuffix = '-ppt';

/** Family → file under "/fonts/" of the conversion CDN. */
export const DefaultFonts: UserFonts = {
  'Arial Rounded MT Bold': 'ArialRoundedMTBold.woff',
  Arial: 'arial.woff',
  'Cooper Black': 'COOPBL.woff',
  Calibri: 'Calibri.woff',
  微软雅黑: 'msyh.woff',
  华文新魏: 'HuaWenXinWei-1.woff',
  '雅痞-简': 'yuppy.woff',
  黑体: 'simhei.woff',
  楷体: 'simkai.woff',
  Heiti: 'simhei.woff',
  Aharoni: 'Aharoni.woff',
  'Aharoni Bold': 'Aharoni%20Bold.woff',
  'source-han-sans': 'simhei.woff',
};

const VARIANTS: Record<string, FontFaceDescriptors> = {
  '*': {},
  '*-bold': { weight: '700' },
  '*-italic': { style: 'italic' },
  '*-bold-italic': { weight: '700', style: 'italic' },
};

/** A font file of a converted package. */
export interface PackageFont {
  src?: string;
  fontFamily?: string;
  fontStyle?: string;
  fontWeight?: string | number;
}

/** Any text as one CSS string. */
export const cssString = (text: string): string =>
  `"${text.replace(/["\\\n\r\f]/g, (sign) => `\\${sign.charCodeAt(0).toString(16)} `)}"`;

/**
 * Registers the package's own fonts, each as "family-uuid". They are objects and not style rules, since their names
 * come from the deck; the element only marks the deck as done.
 */
export function loadSubsetFonts(base: string, uuid: string, fonts: readonly PackageFont[] | undefined): void {
  const id = `pennet-ppt-font-face-${uuid}`;
  if (typeof document === 'undefined' || !fonts?.length || document.getElementById(id)) return;
  document.head.append(Object.assign(document.createElement('meta'), { id }));
  for (const { src, fontFamily, fontStyle = 'normal', fontWeight = 'normal' } of fonts) {
    if (!src) continue;
    const source = `url(${cssString(`${base}/fonts/${src}`)})`;
    document.fonts.add(
      new FontFace(`${fontFamily}-${uuid}`, source, { style: fontStyle, weight: `${fontWeight}` }),
    );
  }
}

const started = new Set<string>();

const entryOf = (fonts: UserFonts | undefined, key: string) =>
  fonts && Object.hasOwn(fonts, key) ? fonts[key] : undefined;

export const hasUserFont = (family: string, userFonts?: UserFonts): boolean =>
  Boolean(entryOf(userFonts, family) ?? entryOf(userFonts, '*'));

async function loadFace(family: string, url: string | undefined, descriptors?: FontFaceDescriptors) {
  if (!url) return void started.delete(family);
  try {
    const response = await fetch(url, { cache: 'force-cache' });
    if (!response.ok) throw new Error(`status ${response.status}`);
    document.fonts.add(await new FontFace(family, await response.arrayBuffer(), descriptors).load());
  } catch (error) {
    console.warn(`${family} load error font`, error);
  }
}

/** Resolves at once; the text changes its font when the file has come. */
export function loadFont(family: string, userFonts?: UserFonts): Promise<void> {
  if (started.has(family)) return Promise.resolve();
  started.add(family);
  const [own, file] = [entryOf(userFonts, family), entryOf(DefaultFonts, family)];
  if (own) void loadFace(family, own);
  else if (entryOf(userFonts, '*'))
    for (const [key, face] of Object.entries(VARIANTS)) void loadFace(family, entryOf(userFonts, key), face);
  else if (file) void loadFace(family, `${hosts.conversionCdn}/fonts/${file}`);
  return Promise.resolve();
}
