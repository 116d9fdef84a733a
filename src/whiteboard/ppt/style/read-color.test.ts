/*
 * Checks colours and fills from small pieces of XML against channels worked out beforehand. The
 * table runs `getColor` over the kinds of colour element and their modifiers, with a shared theme
 * and style reference; the second test reads whole fills, where order of stops and identity of the
 * result matter.
 */
import { expect, test } from 'vitest';
import { BLANK_THEME } from '../../../../local-services/files/conversion/pptx/blank';
import { XMLNodeRuntime } from '../xml';
import { ensureColor, FillOrLineFillReader, getColor, GradientColor, None, UNDEFINED } from '.';

const node = (xml: string) => new XMLNodeRuntime('slide').parse(xml).element;
/**
 * `bg1` is mapped to `dk2` instead of the usual `lt1`, so its case fails if the master's map is
 * passed over for the default.
 */
const theme = {
  theme: new XMLNodeRuntime('theme').parse(BLANK_THEME),
  masterThemeColorMapping: { tx1: 'dk1', bg1: 'dk2' },
};
const reference = node('<a:schemeClr val="accent1"><a:shade val="50000"/></a:schemeClr>');

// The subtitle's 137 comes from black with a tint of 75 %: 0.25 in linear light, which is about
// 0.537 as a channel, times 255. The two hue cases differ on purpose: red moves by -120 degrees to
// blue, but the colour given by components stays green.
test.each([
  ['<a:srgbClr val="FF0000"><a:alpha val="50000"/></a:srgbClr>', [255, 0, 0, 0.5]],
  ['<a:schemeClr val="bg1"/>', [0x1f, 0x49, 0x7d, 1]],
  // The usual subtitle, and the usual outline of a shape.
  ['<a:schemeClr val="tx1"><a:tint val="75000"/></a:schemeClr>', [137, 137, 137, 1]],
  ['<a:schemeClr val="phClr"><a:alpha val="25000"/></a:schemeClr>', [0x38, 0x5d, 0x8a, 0.25]],
  // "Lighter 40 %".
  [
    '<a:schemeClr val="accent1"><a:lumMod val="60000"/><a:lumOff val="40000"/></a:schemeClr>',
    [0x95, 0xb3, 0xd7, 1],
  ],
  ['<a:srgbClr val="FF0000"><a:hueOff val="-7200000"/></a:srgbClr>', [0, 0, 255, 1]],
  ['<a:hslClr hue="7200000" sat="100000" lum="50000"><a:hueOff val="7200000"/></a:hslClr>', [0, 255, 0, 1]],
  ['<a:scrgbClr r="100000" g="20000" b="0"/>', [255, 51, 0, 1]],
  ['<a:prstClr val="dkSlateBlue"/>', [72, 61, 139, 1]],
  ['<a:sysClr val="window" lastClr="FEFEFE"/>', [254, 254, 254, 1]],
  ['<a:srgbClr val="url(//elsewhere)"/>', undefined],
  ['<a:hslClr hue="0"/>', undefined],
])('%s', (xml, channels) => {
  const color = getColor(node(xml), theme, reference);
  // The channels come in the order r, g, b, a; an unreadable colour stays undefined and is
  // compared as such.
  expect(color && Object.values(color.rgb())).toEqual(channels);
});

test('fills', () => {
  const read = (xml: string) => new FillOrLineFillReader().read(node(xml), theme);
  const stop = (at: number, hex: string) => `<a:gs pos="${at}"><a:srgbClr val="${hex}"/></a:gs>`;
  // The stops are given in reverse, so this also checks that they are sorted.
  const gradient = read(
    `<a:gradFill><a:gsLst>${stop(100000, 'FFFFFF')}${stop(0, '0000FF')}</a:gsLst></a:gradFill>`,
  );
  expect((gradient as GradientColor).getColors().map(({ stop }) => stop)).toEqual([0, 1]);
  expect(ensureColor(gradient)).toBe('rgba(0, 0, 255, 1)');
  expect(ensureColor(read('<a:pattFill><a:fgClr><a:srgbClr val="00FF00"/></a:fgClr></a:pattFill>'))).toBe(
    'rgba(0, 255, 0, 1)',
  );
  // `toBe` is needed here, as `None` and `UNDEFINED` differ only in identity.
  expect(read('<a:blipFill><a:blip/></a:blipFill>')).toBe(None);
  expect(read('')).toBe(UNDEFINED);
});
