/*
 * Reads a colour element into a `Color`. `getColor` first finds a base, from the theme for scheme
 * colours, from the style reference for "phClr" and otherwise from the element itself, and then
 * `modified` applies the element's child modifiers. A colour found through the theme or a
 * reference has had its own modifiers applied by then, so they build up from the inside out.
 * Whatever can't be read gives undefined, and the caller chooses the substitute.
 */
import { colord, extend } from 'colord';
import names from 'colord/plugins/names';
import { TagOrExpr, type XMLNode } from '../xml';
import { Color, type HSL } from './color';
import type { ThemeContext } from './slide-parts';
import { Degree, STPercentage100 } from './units';

// Must run before `presetColor` is used, as colord can't parse colour names without this plugin.
extend([names]);

export const COLOR = new TagOrExpr(
  'a:srgbClr',
  'a:schemeClr',
  'a:prstClr',
  'a:sysClr',
  'a:hslClr',
  'a:scrgbClr',
);

/** For a master whose colour map leaves them out. */
const USUAL_MAPPING = new Map(Object.entries({ bg1: 'lt1', tx1: 'dk1', bg2: 'lt2', tx2: 'dk2' }));

function schemeColor(name: string, { theme, masterThemeColorMapping: map }: ThemeContext): Color | undefined {
  // The master's map comes first, then the usual one, then the name itself: "tx1" becomes "dk1",
  // while "accent1" normally stays as it is. `hasOwn` keeps inherited members of the map from
  // passing as slots.
  const slot = (Object.hasOwn(map, name) ? map[name] : USUAL_MAPPING.get(name)) ?? name;
  const element = theme.childElementOptional('a:theme', 'a:themeElements', 'a:clrScheme', `a:${slot}`, COLOR);
  const base = element && plainColor(element);
  return base && modified(base, element);
}

/** "RRGGBB" of a scheme colour such as "tx1". */
export function getSchemeClr(name: string, themeContext: ThemeContext): string | undefined {
  const color = schemeColor(name, themeContext);
  // Cuts off the "#" and, for a translucent colour, the two digits of alpha.
  return color && colord(color.rgb()).toHex().slice(1, 7).toUpperCase();
}

/** The preset names are those of CSS, some with a shortened beginning. */
function presetColor(name: string): Color | undefined {
  // "dkSlateBlue" becomes "darkSlateBlue". The lookahead leaves names that already begin with
  // "medium" alone.
  const long = name
    .replace(/^dk/, 'dark')
    .replace(/^lt/, 'light')
    .replace(/^med(?!ium)/, 'medium');
  const found = colord(long.toLowerCase());
  const { r, g, b } = found.toRgb();
  // For an unknown name colord still returns black channels, so validity has to decide.
  return found.isValid() ? new Color(r, g, b) : undefined;
}

/** A colour that needs no theme, before its modifiers. */
function plainColor({ name, attr }: XMLNode): Color | undefined {
  if (name === 'a:hslClr' || name === 'a:scrgbClr') {
    const keys = name === 'a:hslClr' ? ['hue', 'sat', 'lum'] : ['r', 'g', 'b'];
    const [x, y, z] = keys.map((key) => attr.getNumberOptional(key));
    // One missing component makes the whole colour unreadable; none is assumed to be 0.
    if (x === undefined || y === undefined || z === undefined) return undefined;
    // The second and third values are shares in both forms: saturation and lightness, or green and
    // blue. 100000, 20000 and 0 as `r`, `g` and `b` give 255, 51 and 0.
    const [s, l] = [y / STPercentage100, z / STPercentage100];
    if (name === 'a:hslClr') return Color.fromHsl({ h: x / Degree, s, l, a: 1 });
    return new Color((255 * x) / STPercentage100, 255 * s, 255 * l);
  }
  const value = attr.getStringOptional('val');
  if (value === undefined) return undefined;
  if (name === 'a:srgbClr') return Color.fromHex(value);
  if (name === 'a:prstClr') return presetColor(value);
  // A scheme colour ends here without a result, so a theme slot that names another scheme colour
  // can't start a loop.
  if (name !== 'a:sysClr') return undefined;
  // `lastClr` is the value stored in the file; without it, "window" is white and any other system
  // colour black.
  return Color.fromHex(attr.getString('lastClr', value === 'window' ? 'FFFFFF' : '000000'));
}

/**
 * Returns just the component that changes. Amounts arrive divided by 100000, which `a:hueOff` has
 * to undo, since its value is an angle: -7200000 arrives as -72 and becomes -120 degrees.
 */
type HslChange = (hsl: HSL, amount: number) => Partial<HSL>;

/** In the order in which they apply. Those marked don't apply to colours that are given by components. */
const HSL_MODIFIERS: [name: string, change: HslChange, notForComponents?: true][] = [
  ['a:satMod', ({ s }, amount) => ({ s: s * amount })],
  ['a:satOff', ({ s }, amount) => ({ s: s + amount }), true],
  ['a:lumMod', ({ l }, amount) => ({ l: l * amount })],
  ['a:lumOff', ({ l }, amount) => ({ l: l + amount })],
  ['a:hueMod', ({ h }, amount) => ({ h: h * amount }), true],
  ['a:hueOff', ({ h }, amount) => ({ h: h + (amount * STPercentage100) / Degree }), true],
];

function modified(base: Color, element: XMLNode): Color {
  // Spares an unmodified colour the way through linear light and HSL.
  if (!element.elements.length) return base;
  const amountOf = (name: string) => {
    const value = element.childElementOptional(name)?.attr.getNumberOptional('val');
    return value === undefined ? undefined : value / STPercentage100;
  };
  const [tint, shade] = [amountOf('a:tint') ?? 1, amountOf('a:shade') ?? 1];
  // Tint mixes towards white, then shade scales towards black; with both at their default of 1 the
  // value is unchanged.
  const blend = (value: number) => (tint * value + 1 - tint) * shade;
  // Decks from old programs ask for the plain channels with a pair of gamma steps.
  const blended = element.hasChildElementWithName('a:gamma') ? base.mapChannels(blend) : base.mapLight(blend);

  const byComponents = element.name === 'a:hslClr' || element.name === 'a:scrgbClr';
  const hsl = blended.hsl();
  // The table sets the order, not the file, and each change works on the result of the one before.
  // A lightness of 0.5 with `a:lumMod` 60000 and `a:lumOff` 40000 goes to 0.3 and then 0.7.
  for (const [name, change, notForComponents] of HSL_MODIFIERS) {
    const amount = amountOf(name);
    if (amount !== undefined && !(byComponents && notForComponents)) Object.assign(hsl, change(hsl, amount));
  }
  // Saturation and lightness may have left their range by now; `fromHsl` clamps them and wraps the
  // hue. A given alpha replaces that of the base instead of multiplying it.
  return Color.fromHsl(hsl).withAlpha(amountOf('a:alpha') ?? base.a);
}

/** `placeHolderColor` is the colour element of a style reference; the theme calls it "phClr". */
export function getColor(
  element: XMLNode | undefined,
  themeContext: ThemeContext,
  placeHolderColor?: XMLNode,
): Color | undefined {
  if (!element) return undefined;
  const scheme = element.name === 'a:schemeClr' ? element.attr.getStringOptional('val') : undefined;
  let base: Color | undefined;
  // The reference is resolved without a placeholder colour of its own, so one that is itself
  // "phClr" gives undefined instead of recursing for ever.
  if (scheme === 'phClr') base = getColor(placeHolderColor, themeContext);
  else base = scheme ? schemeColor(scheme, themeContext) : plainColor(element);
  return base && modified(base, element);
}
