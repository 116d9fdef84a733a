// What stands in for the parts that a deck lacks or that can't be read. Texts for `fragment`.

const COLOURS = {
  dk1: '000000',
  lt1: 'FFFFFF',
  dk2: '1F497D',
  lt2: 'EEECE1',
  accent1: '4F81BD',
  accent2: 'C0504D',
  accent3: '9BBB59',
  accent4: '8064A2',
  accent5: '4BACC6',
  accent6: 'F79646',
  hlink: '0000FF',
  folHlink: '800080',
};

/**
 * The name phClr stands for the colour that a shape gives when it refers to one of the theme's
 * styles.
 */
const OWN_COLOUR = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';
const FONTS = '<a:latin typeface="Arial"/><a:ea typeface=""/><a:cs typeface=""/>';

/**
 * Shapes refer to these styles by their place in a list, and the format wants at least three in
 * each. The line widths are in EMU, 12,700 to a point: 0.75, 2 and 3 points.
 */
export const BLANK_THEME = `<a:theme name="Plain"><a:themeElements>
  <a:clrScheme name="Plain">${Object.entries(COLOURS)
    .map(([name, value]) => `<a:${name}><a:srgbClr val="${value}"/></a:${name}>`)
    .join('')}</a:clrScheme>
  <a:fontScheme name="Plain"><a:majorFont>${FONTS}</a:majorFont><a:minorFont>${FONTS}</a:minorFont></a:fontScheme>
  <a:fmtScheme name="Plain">
    <a:fillStyleLst>${OWN_COLOUR.repeat(3)}</a:fillStyleLst>
    <a:lnStyleLst>${[9525, 25400, 38100].map((w) => `<a:ln w="${w}">${OWN_COLOUR}</a:ln>`).join('')}</a:lnStyleLst>
    <a:effectStyleLst>${'<a:effectStyle><a:effectLst/></a:effectStyle>'.repeat(3)}</a:effectStyleLst>
    <a:bgFillStyleLst>${OWN_COLOUR.repeat(3)}</a:bgFillStyleLst>
  </a:fmtScheme></a:themeElements></a:theme>`;

/**
 * Leads the names that shapes use to those of the theme: text in tx1 takes dk1, which is black in
 * the blank theme, and bg1 takes lt1, white.
 */
export const COLOUR_MAP = `<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2"
  accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/>`;

/**
 * The tree itself takes the id 1, so shapes put into it must start from 2, as the one in
 * damagedSlide does.
 */
export const shapeTree = (shapes = '') =>
  `<p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>${shapes}</p:spTree>`;

/**
 * Takes the markup of a fill, such as solid gives, not a bare colour. Within p:cSld it must come
 * before the shape tree.
 */
export const background = (fill: string) => `<p:bg><p:bgPr>${fill}<a:effectLst/></p:bgPr></p:bg>`;

/**
 * The colour is six hexadecimal digits without a number sign.
 */
export const solid = (colour: string) => `<a:solidFill><a:srgbClr val="${colour}"/></a:solidFill>`;

export const BLANK_LAYOUT = `<p:sldLayout type="blank"><p:cSld>${shapeTree()}</p:cSld></p:sldLayout>`;

/**
 * Carries the colour map because slides and layouts without their own take the master's. The empty
 * text styles set nothing, which leaves texts to the defaults.
 */
export const BLANK_MASTER = `<p:sldMaster><p:cSld>${shapeTree()}</p:cSld>${COLOUR_MAP}
  <p:txStyles><p:titleStyle/><p:bodyStyle/><p:otherStyle/></p:txStyles></p:sldMaster>`;

/** A page like any other, so that a class turns past it and the numbers of the others stay. */
export const damagedSlide = (width: number, height: number) =>
  `<p:sld showMasterSp="0"><p:cSld>${background(solid('F5F5F7'))}${shapeTree(`<p:sp>
    <p:nvSpPr><p:cNvPr id="2" name="Damaged slide"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr>
    <p:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="${width}" cy="${height}"/></a:xfrm>
      <a:prstGeom prst="rect"><a:avLst/></a:prstGeom><a:noFill/></p:spPr>
    <p:txBody><a:bodyPr anchor="ctr"/><a:p><a:pPr algn="ctr"/><a:r><a:rPr sz="2000">${solid('6B6B76')}</a:rPr>
      <a:t>This slide is damaged and can't be shown.</a:t></a:r></a:p></p:txBody></p:sp>`)}</p:cSld></p:sld>`;
