/*
 * Draws whole slides in a real browser and checks what comes out: boxes on the page, computed
 * styles and SVG attributes. Each test composes the XML of master, layout and slide from small
 * builders, passes it to show, and looks shapes up by number or text. The slide sits at the page's
 * top left, so a box measured on the page can be compared directly with slide coordinates in
 * pixels.
 */
import { describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { solid } from '../../../../local-services/files/conversion/pptx/blank';
import { emu, frame, picture, shape } from '../../../../local-services/files/testing/shapes';
import { group, paragraph, sp, xfrm } from '../document/testing/package';
import { boxOf, show } from './testing/show';

/**
 * A bitmap in a data URL, so that no test waits for a request.
 */
const DOT = 'data:image/gif;base64,R0lGODlhAQABAIAAAP8AAAAAACwAAAAAAQABAAACAkQBADs=';
const RED = 'rgb(255, 0, 0)';
const BLUE = 'rgb(0, 0, 255)';
const ACCENT = 'rgb(79, 129, 189)';
const SMALL = xfrm([0, 0, 50, 50]);

const css = (element: Element) => getComputedStyle(element);
/**
 * The members' own coordinates start at x = 10 rather than 0, so a transform that forgets to
 * subtract the origin gives a wrong box.
 */
const children = (width: number, height: number) =>
  `<a:chOff x="${emu(10)}" y="0"/><a:chExt cx="${emu(width)}" cy="${emu(height)}"/>`;
/**
 * The form is the element that follows the colour stops and gives the direction.
 */
const gradient = (form: string) =>
  `<a:gradFill><a:gsLst><a:gs pos="0"><a:srgbClr val="FF0000"/></a:gs><a:gs pos="100000"><a:srgbClr val="0000FF"/></a:gs></a:gsLst>${form}</a:gradFill>`;

describe('inheritance', () => {
  // Each result has a different source: the place and the size of 30 points come from the layout,
  // bold, red and the bullet from the master's text styles, and the blue fill from the master's
  // placeholder. The paragraph's level 1 counts from zero and therefore reads lvl2pPr.
  test('a placeholder takes each property from the nearest of slide, layout and master', async () => {
    const level = (properties: string) => `<a:lvl2pPr>${properties}</a:lvl2pPr>`;
    const { shape, text, all } = await show({
      master: {
        shapes: sp(2, {
          placeholder: 'type="body" idx="1"',
          properties: SMALL + solid('0000FF'),
          body: paragraph('prompt'),
        }),
        after: `<p:txStyles><p:bodyStyle>${level(`<a:buChar char="–"/><a:defRPr sz="900" b="1">${solid('FF0000')}</a:defRPr>`)}</p:bodyStyle></p:txStyles>`,
      },
      layout: {
        shapes:
          sp(2, { placeholder: 'idx="1"', properties: SMALL }) +
          sp(3, {
            placeholder: 'idx="7"',
            properties: xfrm([100, 50, 300, 200]),
            body: `<a:lstStyle>${level('<a:defRPr sz="3000"/>')}</a:lstStyle>`,
          }),
      },
      slide: {
        shapes:
          sp(9, { placeholder: 'idx="7"', body: paragraph('own', '<a:pPr lvl="1"/>') }) +
          sp(10, { placeholder: 'type="sldNum" idx="12"', body: paragraph('has no place') }),
      },
    });
    // One shape is left: the prompts of master and layout aren't drawn, and the slide number has
    // no place of its own or to inherit.
    expect(all('[data-sp-id]').map(({ textContent }) => textContent)).toEqual(['–own']);
    expect(boxOf(shape(9))).toEqual([100, 50, 300, 200]);
    expect(css(shape(9, 'path')).fill).toBe(BLUE);
    // 3000 hundredths of a point are 30 points, which is 40 CSS pixels at 96 to the inch. The
    // master's 900 loses to it.
    expect(css(text('own'))).toMatchObject({ fontSize: '40px', fontWeight: '700', color: RED });
  });

  test("a shape's style refers to the theme, and its own properties hold over it", async () => {
    const style = `<a:lnRef idx="2"><a:srgbClr val="FF0000"/></a:lnRef><a:fillRef idx="1"><a:schemeClr val="accent1"/></a:fillRef>
      <a:fontRef idx="minor"><a:srgbClr val="0000FF"/></a:fontRef>`;
    // The line gives width and dash but no colour, so the red has to come from the style's
    // reference.
    const properties = `${SMALL}<a:ln w="${emu(4)}"><a:prstDash val="dash"/></a:ln>`;
    const { shape, text } = await show({
      slide: { shapes: sp(2, { properties, style, body: paragraph('x') }) },
    });
    expect(css(shape(2, 'path')).fill).toBe(ACCENT);
    // The dash is counted in line widths: 4 and 3 times 4 pixels give 16 and 12.
    expect(css(shape(2, 'path[stroke]'))).toMatchObject({
      stroke: RED,
      strokeWidth: '4px',
      strokeDasharray: '16px, 12px',
    });
    expect(css(text('x')).color).toBe(BLUE);
  });

  // A slide that hides what is below it hides the layout and the master together; a layout hides
  // only the master.
  test.each([
    ['', '', ['2', '3', '4']],
    ['', 'showMasterSp="0"', ['3', '4']],
    ['showMasterSp="0"', '', ['4']],
  ])('layers under slide %j and layout %j', async (ofSlide, ofLayout, ids) => {
    const box = (id: number) => shape(id, [0, 0, 9, 9]);
    // Box 8 sits in a hidden group, so it must be missing from each of the expected lists.
    const { all } = await show({
      master: { shapes: box(2) + group(7, SMALL, box(8), 'hidden="1"') },
      layout: { shapes: box(3), attributes: ofLayout },
      slide: { shapes: box(4), attributes: ofSlide },
    });
    expect(all('[data-sp-id]').map(({ dataset }) => dataset.spId)).toEqual(ids);
  });

  // The slide has an r1 too, with other content, so looking the name up in the wrong part would
  // show in the href.
  test("a background is the layout's gradient, or a picture that the master's own resources name", async () => {
    const background = (fill: string) => `<p:bg><p:bgPr>${fill}</p:bgPr></p:bg>`;
    const master = { background: background('<a:blipFill><a:blip r:embed="r1"/></a:blipFill>') };
    const resources = { master: { r1: DOT }, slide: { r1: 'data:,' } };
    const graded = await show({
      master,
      resources,
      layout: { background: background(gradient('<a:lin ang="0"/>')) },
    });
    // An angle of 0 runs left to right in the slide's XML, whereas CSS counts from upwards, hence
    // 90deg.
    expect(css(graded.all('.ppt-layers > div')[0]!).backgroundImage).toContain(
      `linear-gradient(90deg, ${RED}`,
    );
    const [image] = (await show({ master, resources })).all('image');
    expect([image!.getAttribute('href'), ...boxOf(image!)]).toEqual([DOT, 0, 0, 960, 540]);
  });
});

describe('shapes', () => {
  test('a group moves, scales and fills its members; one that lies on its side is scaled along its other axis', async () => {
    const members =
      sp(3, { properties: `${xfrm([20, 10, 20, 10])}<a:grpFill/>` }) +
      sp(4, { properties: xfrm([10, 5, 20, 10], 'rot="5400000"') });
    const { shape } = await show({
      slide: {
        shapes: group(2, xfrm([100, 200, 400, 100], '', children(100, 50)) + solid('FF0000'), members),
      },
    });
    // The group scales by 400 / 100 = 4 across and 100 / 50 = 2 down. So x is 100 + (20 - 10) * 4
    // = 140, y is 200 + 10 * 2 = 220, and the size is 80 by 20.
    expect(boxOf(shape(3))).toEqual([140, 220, 80, 20]);
    // Turned by 90 degrees, the 20 by 10 member stands 10 wide and 20 high about its centre (20,
    // 10). The centre goes to (140, 220) and the upright box becomes 10 * 4 by 20 * 2, so its left
    // top is (120, 200).
    expect(boxOf(shape(4))).toEqual([120, 200, 40, 40]);
    expect(css(shape(3, 'path')).fill).toBe(RED);
  });

  // Two flips cancel each other out, as the last row shows.
  test.each([
    ['flipH="1"', '', true],
    ['', 'flipH="1"', true],
    ['flipH="1"', 'flipH="1"', false],
  ])(
    'with group %j and shape %j the geometry is mirrored and never the text',
    async (ofGroup, ofShape, mirrored) => {
      const properties = `${xfrm([0, 0, 200, 100], ofShape)}<a:prstGeom prst="homePlate"/>`;
      const body = '<a:p><a:r><a:t>a</a:t></a:r><a:r><a:t>b</a:t></a:r></a:p>';
      const { text, shape } = await show({
        slide: {
          shapes: group(
            2,
            xfrm([0, 0, 200, 100], ofGroup),
            sp(3, { properties: properties + solid('FF0000'), body }),
          ),
        },
      });
      // The first number of the screen matrix is the horizontal scale, which is negative where the
      // drawing is mirrored. The order of the two runs below shows that the text still reads from
      // left to right.
      expect((shape(3, 'svg') as Element as SVGSVGElement).getScreenCTM()!.a).toBe(mirrored ? -1 : 1);
      expect(boxOf(text('a'))[0]).toBeLessThan(boxOf(text('b'))[0]!);
    },
  );

  test('a gradient turns about the centre, and shapes with one number keep their own', async () => {
    const graded = (angle: number) => ({
      shapes: shape(2, [0, 0, 200, 100], { fill: gradient(`<a:lin ang="${angle * 60000}"/>`) }),
    });
    // Both shapes have number 2, one on the master and one on the slide. If their gradients shared
    // an element id, both would resolve to the same one.
    const { all } = await show({ master: graded(180), slide: graded(270) });
    const ends = all('g[fill^="url"]').map((filled) => {
      const used = document.getElementById(filled.getAttribute('fill')!.slice('url(#'.length, -1))!;
      // Adding 0 turns a -0 from rounding into 0, which toEqual treats as a different value.
      return ['x1', 'y1', 'x2', 'y2'].map((name) => Math.round(Number(used.getAttribute(name))) + 0);
    });
    // At 180 degrees the gradient runs from the right edge to the left at mid height; at 270 it
    // runs from the bottom to the top at mid width.
    expect(ends).toEqual([
      [200, 50, 0, 50],
      [100, 100, 100, 0],
    ]);
  });

  test('a picture shows what its crop leaves, in the part that its fill rectangle leaves', async () => {
    const cropped = picture(2, [100, 0, 200, 100], 'dot').replace(
      '<a:stretch><a:fillRect/>',
      '<a:srcRect l="25000" r="25000"/><a:stretch><a:fillRect t="50000"/>',
    );
    const { shape } = await show({ slide: { shapes: cropped }, resources: { slide: { dot: DOT } } });
    // The crop leaves half of the bitmap's width for the 200 pixels of the shape, so the whole
    // bitmap is 400 wide and starts 100 to the left of x = 100. The fill rectangle drops the top
    // half, which leaves y = 50 and a height of 50.
    expect(boxOf(shape(2, 'image'))).toEqual([0, 50, 400, 50]);
  });

  test("a picture that doesn't turn with its shape stands upright around all of it", async () => {
    const fill = '<a:blipFill rotWithShape="0"><a:blip r:embed="dot"/><a:stretch/></a:blipFill>';
    const turned = shape(2, [0, 0, 200, 100], { fill }).replace(
      '<a:xfrm>',
      '<a:xfrm rot="2700000" flipH="1">',
    );
    const { shape: drawn } = await show({ slide: { shapes: turned }, resources: { slide: { dot: DOT } } });
    const image = drawn(2, 'image');
    // A box of 200 by 100 turned by 45 degrees spans (200 + 100) * sin 45° on the screen in both
    // directions, about 212 pixels, around the same centre (100, 50).
    const side = 300 * Math.SQRT1_2;
    expect(boxOf(image).map(Math.round)).toEqual([100 - side / 2, 50 - side / 2, side, side].map(Math.round));
    // One that stands aslant is larger on the screen than its own sides.
    expect(Number(image.getAttribute('width'))).toBeCloseTo(side);
  });

  test('a thick line stops short of its arrowhead, whose tip is where the line was to end', async () => {
    const line = `<a:prstGeom prst="line"/><a:ln w="${emu(10)}">${solid('FF0000')}<a:tailEnd type="triangle"/></a:ln>`;
    const { shape } = await show({ slide: { shapes: sp(2, { properties: xfrm([0, 50, 200, 0]) + line }) } });
    const { refX, markerWidth } = shape(2, 'marker') as Element as SVGMarkerElement;
    const length = (shape(2, 'path[marker-end]') as Element as SVGPathElement).getTotalLength();
    // The line is 200 long and its path gives up 10 for the arrowhead.
    expect(length).toBeCloseTo(190);
    // Dividing refX by 10 gives the part of the marker that lies before the path's end. What
    // remains up to the tip has to make up the missing 10 pixels.
    expect(length + (1 - refX.baseVal.value / 10) * markerWidth.baseVal.value).toBeCloseTo(200);
  });

  test('a bad shape is one bad shape', async () => {
    const bad = sp(3, {
      properties: `${SMALL}<a:prstGeom prst="rect"><a:avLst><a:gd name="a" fmla="foo 1"/></a:avLst></a:prstGeom>${solid('FF0000')}`,
    });
    // Builds 3000 groups, one inside the other, far enough to pass the limit at which ShapeGroup
    // throws.
    const deep = Array.from({ length: 3000 }).reduce<string>((inner) => group(9, SMALL, inner), '');
    const { all } = await show({
      slide: { shapes: group(2, SMALL, bad + shape(4, [0, 0, 9, 9])) + deep + shape(5, [0, 0, 9, 9]) },
    });
    expect(all('[data-sp-id]').map(({ dataset }) => dataset.spId)).toEqual(['4', '5']);
    // One error is for the unknown formula and one for the nest of groups. The neighbour inside
    // the same group and the shape after the nest are still drawn.
    expect(all('[data-reason="render error"]')).toHaveLength(2);
  });

  test('a click reaches a jump through the shapes that lie over it', async () => {
    const onPageJumpTo = vi.fn<() => void>();
    const shapes =
      shape(2, [10, 10, 50, 50], { jumpTo: 2 }) + shape(3, [0, 0, 100, 100], { text: 'over it' });
    // The click goes to the middle of shape 2, at (35, 35), which shape 3 covers because it is
    // written later.
    await userEvent.click((await show({ slide: { shapes } }, { onPageJumpTo })).shape(2));
    expect(onPageJumpTo.mock.calls).toEqual([['deck', 2]]);
  });
});

test('a tile has the size that its resolution gives it, and is mirrored in every other column', async () => {
  const tiles = (tile: string) =>
    `<a:blipFill dpi="24"><a:blip r:embed="dot"/><a:tile ${tile}/></a:blipFill>`;
  const { shape: drawn } = await show({
    slide: {
      shapes:
        shape(2, [0, 0, 90, 90], { fill: tiles('') }) +
        shape(3, [0, 0, 90, 90], { fill: tiles('flip="x" sx="50000" algn="br"') }),
    },
    resources: { slide: { dot: DOT } },
  });
  // Polled below, since the pattern need not have its final numbers right after the first drawing.
  const patternOf = (id: number) =>
    ['x', 'y', 'width', 'height'].map((name) => Number(drawn(id, 'pattern').getAttribute(name)));
  // At 24 dots to the inch, one pixel of the bitmap takes 96 / 24 = 4 CSS pixels.
  await expect.poll(() => patternOf(2)).toEqual([0, 0, 4, 4]);
  // Half the width makes a tile of 2 by 4, and a mirrored pair makes the pattern 4 wide. Aligned
  // to the bottom right, a tile starts at 90 - 2 = 88 and 90 - 4 = 86.
  await expect.poll(() => patternOf(3)).toEqual([88, 86, 4, 4]);
});

describe('frames', () => {
  test("a chart is the service's picture, else the deck's fallback, else a labelled box", async () => {
    const chart = (id: number) => frame(id, [10, 20, 200, 100], 'chart', '');
    const newer = `<mc:AlternateContent><mc:Choice>${chart(4)}</mc:Choice><mc:Fallback>${picture(4, [10, 20, 200, 100], 'dot')}</mc:Fallback></mc:AlternateContent>`;
    // Only chart 2 has a picture under its shape number. Chart 3 has neither that nor a fallback,
    // so its label is left.
    const { shape } = await show({
      slide: { shapes: chart(2) + chart(3) + newer },
      resources: { slide: { spId2: DOT, dot: DOT } },
    });
    expect([boxOf(shape(2, 'img')), boxOf(shape(4, 'image'))]).toEqual(Array(2).fill([10, 20, 200, 100]));
    expect(shape(3).textContent).toBe('Chart');
  });

  test('a table has its spans, its bands and its borders, which take no room', async () => {
    const fill = (hex: string) => `<a:fill>${solid(hex)}</a:fill>`;
    const line = (hex: string, width: number) => `w="${emu(width)}">${solid(hex)}`;
    const tableStyles = `<a:tblStyle styleId="s">
      <a:wholeTbl><a:tcStyle><a:tcBdr><a:insideH><a:ln ${line('000000', 1)}</a:ln></a:insideH></a:tcBdr>${fill('FFFFFF')}</a:tcStyle></a:wholeTbl>
      <a:band1H><a:tcStyle>${fill('FF0000')}</a:tcStyle></a:band1H>
      <a:firstRow><a:tcTxStyle b="on"><a:srgbClr val="0000FF"/></a:tcTxStyle>
        <a:tcStyle><a:tcBdr><a:bottom><a:ln ${line('0000FF', 6)}</a:ln></a:bottom></a:tcBdr></a:tcStyle></a:firstRow></a:tblStyle>`;
    const cell = (words: string, attributes = '', own = '') =>
      `<a:tc ${attributes}><a:txBody>${paragraph(words)}</a:txBody><a:tcPr>${own}</a:tcPr></a:tc>`;
    const rows = [
      cell('head', 'gridSpan="2"') + cell('', 'hMerge="1"'),
      cell('tall', 'rowSpan="2"') + cell('band'),
      cell('', 'vMerge="1"') + cell('plain', '', `<a:lnT ${line('FF0000', 2)}</a:lnT>`),
    ];
    const table = `<a:tbl><a:tblPr firstRow="1" bandRow="1"><a:tableStyleId>s</a:tableStyleId></a:tblPr>
      <a:tblGrid><a:gridCol w="${emu(100)}"/><a:gridCol w="${emu(200)}"/></a:tblGrid>${rows.map((row) => `<a:tr h="${emu(50)}">${row}</a:tr>`).join('')}</a:tbl>`;
    const { all, text } = await show({
      tableStyles,
      slide: { shapes: frame(2, [0, 0, 300, 150], 'table', table) },
    });
    const cells = all('td');
    // Six cells are written but four drawn, since the two merged ones yield no element. The row
    // heights stay at 50 in spite of a border 6 pixels thick.
    expect(cells.map(boxOf)).toEqual([
      [0, 0, 300, 50],
      [0, 50, 100, 100],
      [100, 50, 200, 50],
      [100, 100, 200, 50],
    ]);
    // Banding starts after the header row: the second row is the first band and red, and the third
    // falls back to the white of the whole table.
    expect(cells.slice(2).map((td) => css(td).backgroundColor)).toEqual([RED, 'rgb(255, 255, 255)']);
    expect(css(text('head'))).toMatchObject({ fontWeight: '700', color: BLUE });
    // The cell takes the border it shares with a neighbour from either side: above, the header's
    // bottom line, and below, the red top line of the next cell, which wins over the style's thin
    // black one.
    expect(css(cells[2]!.lastElementChild!)).toMatchObject({
      borderTop: `6px solid ${BLUE}`,
      borderBottom: `2px solid ${RED}`,
    });
  });
});
