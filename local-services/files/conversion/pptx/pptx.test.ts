/*
 * Publishes made-up decks through running local services and compares the files that come out with
 * what the viewer needs. One server, started without an office program, and one list of logged
 * lines serve the whole run. The tests of the lesson share a single converted deck and come first,
 * since one of them expects its advice to be the only line logged so far. The later tests each
 * convert a deck of their own, for strict files, SmartArt, ids, odd picture formats and hostile
 * content.
 */
import { readdirSync } from 'node:fs';
import { strFromU8, unzipSync } from 'fflate';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import type { Running } from '../../../main';
import { startServices } from '../../../testing/services';
import { bytesAt, filesOf, pictureAt } from '../../testing/converted';
import {
  frame,
  makeDeck,
  notesXml,
  picture,
  relationsFile,
  shape,
  table,
  text,
  xmlFile,
  zipOf,
} from '../../testing/deck';
import type { DeckOptions, SlideSource } from '../../testing/deck';
import { smallPng } from '../../testing/media';
import { publishDeck } from '../../testing/publish';
import { chart, pieChart, type Box } from '../../testing/shapes';
import { parseXml } from '../xml';
import { BLANK_THEME, solid } from './blank';

const BOX: Box = [100, 50, 400, 200];
const PNG = smallPng();
const bytes = (content: string) => Buffer.from(content);

let running: Running;
const logged: string[] = [];

beforeAll(async () => {
  // Switched off, so that the results don't depend on what is installed on the machine.
  running = await startServices({ OFFICE_PROGRAM: 'off' });
  // The lines are collected instead of printed, for the test that looks for the advice.
  vi.spyOn(running.host, 'log').mockImplementation((line) => void logged.push(line));
});
afterAll(() => running.close());

async function converted(deck: Uint8Array) {
  const { status } = await publishDeck(running, deck);
  // Checked first, so that a failed conversion shows its reason here and not as a missing file
  // later.
  expect(status.reason).toBe('');
  const files = filesOf(status);
  return { ...files, status, xml: async (name: string) => parseXml(await files.text(name)) };
}

const convert = (slides: (string | SlideSource)[], options?: DeckOptions) =>
  converted(makeDeck(slides, options));

describe('a lesson', () => {
  const STYLES = {
    plainGrid: '{5940675A-B579-460E-94D1-54222C63F5DA}',
    medium4: '{8A107856-5554-42FB-B03E-39F5DBC370BA}',
  };
  const UNKNOWN_STYLE = '{00000000-0000-0000-0000-000000000000}';
  // 190,500 EMU are the 20 pixels that the notes are expected to have. It is used twice, to see
  // the numbering go from 1 to 2.
  const numbered =
    '<a:p><a:pPr marL="190500"><a:buAutoNum type="arabicPeriod"/></a:pPr><a:r><a:t>step</a:t></a:r></a:p>';
  let deck: Awaited<ReturnType<typeof convert>>;

  beforeAll(async () => {
    // One link leads to the hidden slide 2 and one to slide 3, which is the second page.
    const links = [shape(2, BOX, { jumpTo: 2 }), shape(3, BOX, { jumpTo: 3 }), picture(4, BOX, 'logo.png')];
    // Each table only names its style; no part of this deck is given that defines one.
    const tables = [...Object.values(STYLES), UNKNOWN_STYLE].map((style, i) =>
      table(2 + i, BOX, [['a']], style),
    );
    // The logo is reached from the slide, the master and the theme, where the path is absolute and
    // in other capitals, yet it must stay one file. The hidden slide alone uses `answer.png`. The
    // first slide's notes are overridden by the part of the same name further down.
    deck = await convert(
      [
        { shapes: links, notes: 'replaced below' },
        { shapes: picture(2, BOX, 'answer.png'), hidden: true },
        { shapes: [...tables, chart(7, BOX)], relations: [['chart', 'chart', '../charts/chart.xml']] },
      ],
      {
        media: { 'logo.png': PNG, 'answer.png': PNG },
        masterShapes: picture(2, BOX, 'logo.png'),
        parts: {
          'ppt/charts/chart.xml': xmlFile(pieChart('FF0000')),
          'ppt/theme/theme1.xml': xmlFile(
            BLANK_THEME.replace('<a:bgFillStyleLst>', '$&<a:blipFill><a:blip r:embed="paper"/></a:blipFill>'),
          ),
          'ppt/theme/_rels/theme1.xml.rels': relationsFile([['paper', 'image', '/ppt/media/LOGO.png']]),
          'ppt/notesSlides/notesSlide1.xml': notesXml(
            `<a:p><a:pPr algn="ctr"/><a:r><a:rPr b="1" u="sng"/><a:t>Ask &amp; wait</a:t></a:r><a:br/></a:p>${numbered.repeat(2)}`,
          ),
        },
      },
    );
  });

  test('has a page for each slide that is not hidden, and jumps count those', async () => {
    // These are pixels, and `info.json` below has points: 960 by 540 pixels are 720 by 405 points,
    // at 96 pixels and 72 points to the inch.
    const page = (n: number) => ({
      width: 960,
      height: 540,
      conversionFileUrl: `${deck.base.replace('http', 'pptx')}/${n}.slide`,
    });
    expect(deck.status.progress).toMatchObject({
      convertedPercentage: 100,
      convertedFileList: [page(1), page(2)],
    });
    // `slideNumbers` keeps the deck's own count, so the hidden slide leaves a gap between 1 and 3.
    expect(await deck.json('info.json')).toEqual({
      width: 720,
      height: 405,
      totalPageSize: 2,
      slideNumbers: [1, 3],
      fonts: [],
    });
    // The link to the hidden slide is gone, and the one to slide 3 names page 2.
    const jumps = (await deck.xml('slideRef/slideRef1.xml')).children.map(({ attributes }) => attributes);
    expect(jumps).toEqual([{ Id: 'jump3', Target: 'slide2.xml' }]);
  });

  test("publishes a picture once for slide, master and theme, and a hidden slide's not at all", async () => {
    const address = `${deck.base}/media/1.png`;
    const logo = { 'logo.png': address };
    expect(await deck.resources(1)).toEqual({
      slide: logo,
      layout: {},
      master: logo,
      theme: { paper: address },
    });
    // The same bytes: a PNG is copied and not drawn anew.
    expect(await bytesAt(address)).toEqual(PNG);
    // A second number would mean that the logo was published again or that the hidden slide's
    // picture got out.
    expect((await fetch(`${deck.base}/media/2.png`)).status).toBe(404);
  });

  test('keeps its notes', async () => {
    // JSON drops fields that are undefined, so a plain run has no `bold` or `italic` here, and a
    // paragraph without an indent has no `indent`.
    const step = (buchar: string) => ({
      align: 'l',
      marginLeft: 20,
      buchar,
      runs: [{ runType: 'text', text: 'step' }],
    });
    const runs = [
      { runType: 'text', text: 'Ask & wait', bold: true, underLine: 'sng' },
      { runType: 'br', text: '' },
    ];
    // The first paragraph has no bullet, and the two steps after it count on from 1 although
    // neither names a number.
    expect(await deck.json('notes/note1.json')).toEqual([{ align: 'ctr', runs }, step('1'), step('2')]);
    expect(await deck.json('notes/note2.json')).toEqual([]);
  });

  test('gets the table styles that it only names', async () => {
    // The colour that fills the heading row tells the styles apart.
    const headings = (await deck.xml('table/tableStyles.xml')).children.map((style) => [
      style.attributes.styleId,
      style.child('a:firstRow', 'a:tcStyle', 'a:fill')?.find('a:schemeClr')?.attributes.val,
    ]);
    // The plain grid has no such fill. A style that isn't known still gets an entry, with the
    // first accent, so that its table isn't left without one.
    expect(headings).toEqual([
      [STYLES.plainGrid, undefined],
      [STYLES.medium4, 'accent2'],
      [UNKNOWN_STYLE, 'accent1'],
    ]);
  });

  test('goes without its chart when there is no office program, and says what to install', async () => {
    // The chart was never drawn, so its id has no address and is left out of the resources.
    expect((await deck.resources(2)).slide).toEqual({});
    // Compares the whole list, so a line logged by an earlier test would break it.
    expect(logged).toEqual([expect.stringContaining('install LibreOffice')]);
  });
});

test('a strict file, whatever its prefixes, comes out as a usual one', async () => {
  // A strict file writes shares with a percent sign where a usual one has thousandths: 12.5% is
  // 12500. The text `50%` below looks alike and must stay as it is.
  const faded = '<a:solidFill><a:srgbClr val="FF0000"><a:alpha val="12.5%"/></a:srgbClr></a:solidFill>';
  const parts = unzipSync(
    makeDeck([[shape(2, BOX, { fill: faded, text: '50%' }), table(3, BOX, [['a']])].join('')]),
  );
  // Rewrites a usual part: the year goes from the namespaces, and `p:` becomes the default one, so
  // that `<p:sld>` turns into `<sld>`. The converter has to give both back.
  const strict = (xml: string) =>
    xml
      .replace(
        /schemas\.openxmlformats\.org\/(drawingml|presentationml|officeDocument)\/2006/g,
        'purl.oclc.org/ooxml/$1',
      )
      .replace(/(<\/?)p:/g, '$1')
      .replace('xmlns:p=', 'xmlns=');
  const deck = await converted(
    zipOf(Object.fromEntries(Object.entries(parts).map(([name, xml]) => [name, strict(strFromU8(xml))]))),
  );
  const slide = await deck.text('slide/slide1.xml');
  expect(slide).not.toContain('purl');
  for (const piece of ['<p:spTree>', '<a:alpha val="12500"/>', '<a:t>50%</a:t>', 'drawingml/2006/table"'])
    expect(slide).toContain(piece);
});

test("SmartArt becomes a group with its frame's id, its pictures, and its text where the drawing has it", async () => {
  // Still a PNG, but with a tail, so that its bytes differ from those of the other picture.
  const paper = Buffer.concat([PNG, bytes('paper')]);
  const place = (tag: string, x: number) =>
    `<${tag} rot="600"><a:off x="${x}" y="0"/><a:ext cx="90" cy="90"/></${tag}>`;
  // The shape sits at 10 and its text at 30, each turned by 600, so the text can't simply stay
  // inside the shape.
  const drawing = `<dsp:drawing xmlns:dsp="urn:drawing"><dsp:spTree><dsp:sp><dsp:nvSpPr><dsp:cNvPr id="0"/></dsp:nvSpPr>
    <dsp:spPr>${place('a:xfrm', 10)}<a:blipFill><a:blip r:embed="layout"/></a:blipFill></dsp:spPr>
    <dsp:txBody><a:bodyPr/><a:p><a:r><a:t>Idea</a:t></a:r></a:p></dsp:txBody>${place('dsp:txXfrm', 30)}</dsp:sp></dsp:spTree></dsp:drawing>`;
  // The data and the drawing both call a relation `layout` but mean different files: the
  // background must get `paper.png` and the shape `fill.png`.
  const deck = await convert(
    [
      {
        shapes: frame(5, BOX, 'diagram', '<dgm:relIds xmlns:dgm="urn:diagram" r:dm="data"/>'),
        relations: [
          ['data', 'diagramData', '../diagrams/data.xml'],
          ['drawing', 'diagramDrawing', '../diagrams/drawing.xml'],
        ],
      },
    ],
    {
      media: { 'fill.png': PNG, 'paper.png': paper },
      parts: {
        'ppt/diagrams/data.xml': xmlFile(
          '<dataModel><bg><a:blipFill><a:blip r:embed="layout"/></a:blipFill></bg><dataModelExt relId="drawing"/></dataModel>',
        ),
        'ppt/diagrams/_rels/data.xml.rels': relationsFile([['layout', 'image', '../media/paper.png']]),
        'ppt/diagrams/drawing.xml': xmlFile(drawing),
        // The slide has a relation of this id too.
        'ppt/diagrams/_rels/drawing.xml.rels': relationsFile([['layout', 'image', '../media/fill.png']]),
      },
    },
  );
  const group = (await deck.xml('slide/slide1.xml')).find('p:grpSp')!;
  // In document order: the group takes the frame's 5, the background has 8, the shape 6 and its
  // text 7. No id comes twice.
  expect(group.findAll('p:cNvPr').map((names) => names.number('id'))).toEqual([5, 8, 6, 7]);
  // Equal sizes inside and outside, so the group doesn't scale its shapes.
  expect(group.find('a:chExt')!.attributes).toEqual(group.find('a:ext')!.attributes);
  const shapes = group
    .findAll('p:sp')
    .map((sp) => [sp.find('a:off')!.number('x'), sp.find('a:xfrm')!.number('rot'), sp.find('a:t')?.text]);
  // The background, the shape, and the text as a shape of its own, whose turn is the sum of both:
  // 600 + 600 = 1200.
  expect(shapes).toEqual([
    [0, undefined, undefined],
    [10, 600, undefined],
    [30, 1200, 'Idea'],
  ]);
  const { slide } = await deck.resources(1);
  // Follows each picture from its id in the group through the slide's resources to the published
  // bytes, where a mix-up of the two relations would show.
  const pictures = group.findAll('a:blip').map(({ attributes }) => bytesAt(slide[attributes['r:embed']!]!));
  expect(await Promise.all(pictures)).toEqual([paper, PNG]);
});

test('frames get ids of their own, but the alternatives of one frame share theirs', async () => {
  // Two alternatives with id 4 and, next to them, an unrelated chart that claims 4 as well.
  const twice = `<mc:AlternateContent xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006">
    <mc:Choice>${chart(4, BOX)}</mc:Choice><mc:Fallback>${chart(4, BOX)}</mc:Fallback></mc:AlternateContent>`;
  const slide = await (await convert([twice + chart(4, BOX)])).xml('slide/slide1.xml');
  // Only the unrelated chart moves on to a free id; the alternatives stand for one frame and keep
  // 4.
  expect(slide.findAll('p:graphicFrame').map((one) => one.find('p:cNvPr')!.number('id'))).toEqual([4, 4, 5]);
});

/** A plain WMF as embedded objects have it: the container's size first, then its own, 200 by 100. */
function wmf(...records: number[][]): Buffer {
  // An extent has its height before its width. `drawingSize` has to end with 200 by 100, and not
  // with the 600 by 100 that comes first.
  const all = [[0x103, 8], [0x20c, 100, 600], [0x20c, 100, 200], ...records, [0]];
  // A record starts with its own length in words, in two words that count too: `[0x20c, 100, 200]`
  // becomes `5, 0, 0x20c, 100, 200`.
  const body = all.flatMap((record) => [record.length + 2, 0, ...record]);
  // The nine words in front are the 18 bytes of header that `drawingSize` skips; the fourth is the
  // length of the whole in words.
  return Buffer.from(new Int16Array([1, 9, 0x300, 9 + body.length, 0, 2, 40, 0, 0, ...body]).buffer);
}

/** One letter in one font. */
function lettered(font: string, letter: string): Buffer {
  // Records are made of words, so the name is padded to 32 bytes and packed two letters to a word.
  const name = new Int16Array(Uint8Array.from(font.padEnd(32, '\0'), (c) => c.charCodeAt(0)).buffer);
  return wmf(
    [0x2fb, -80, 0, 0, 0, 400, 0, 0, 0, 0, ...name],
    [0x12d, 0],
    [0x521, 1, letter.charCodeAt(0), 0, 20],
  );
}

/** Two by one pixels, red and blue, packed with LZW. */
const TIFF = Buffer.from(
  'SUkqABIAAACAP8AAAAgB/wEAEAAAAQMAAQAAAAIAAAABAQMAAQAAAAEAAAACAQMAAwAAANgAAAADAQMAAQAAAAUAAAAGAQMAAQAAAAIAAAAKAQMAAQAAAAEAAAARAQQAAQAAAAgAAAASAQMAAQAAAAEAAAAVAQMAAQAAAAMAAAAWAQMAAQAAAAEAAAAXAQQAAQAAAAkAAAAcAQMAAQAAAAEAAAApAQMAAgAAAAAAAQA9AQMAAQAAAAIAAAA+AQUAAgAAAA4BAAA/AQUABgAAAN4AAAAAAAAACAAIAAgAhetRAAAAgADD9agAAAAAAs3MTAAAAAABzcxMAAAAgADNzEwAAAAAAo/C9QAAAAAQNxqgAAAAAAIrhwoAAAAgAA==',
  'base64',
);

test('pictures that browsers cannot show become PNG', async () => {
  // A red rectangle from 0 to 100 in a window 200 wide: the left half is red, and the right one
  // stays transparent.
  const redHalf = wmf([0x2fc, 0, 255, 0, 0], [0x12d, 0], [0x41b, 100, 100, 0, 0]);
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 1"><rect width="50%" height="100%" fill="red"/></svg>';
  // The picture has no usual source, only the extension that names the SVG.
  const svgAlone = picture(3, BOX, 'x').replace(
    '<a:blip r:embed="x"/>',
    '<a:blip><a:extLst><a:ext><s:svgBlip xmlns:s="urn:svg" r:embed="a.svg"/></a:ext></a:extLst></a:blip>',
  );
  // The Symbol font has its multiplication sign at 0xb4, so both formulas must look the same.
  const formulas = { 'times.wmf': lettered('Symbol', '\xb4'), 'cross.wmf': lettered('Times New Roman', '×') };
  const shapes = [
    frame(2, BOX, 'ole', '<p:oleObj spid="_x0000_s1"/>'),
    svgAlone,
    ...['a.tiff', ...Object.keys(formulas)].map((name, i) => picture(4 + i, BOX, name)),
  ];
  // The object itself holds no picture: its `spid` leads to a shape in the old drawing, and that
  // one's relation `face` to the WMF.
  const deck = await convert([{ shapes, relations: [['old', 'vmlDrawing', '../drawings/old.vml']] }], {
    media: { 'object.wmf': redHalf, 'a.svg': bytes(svg), 'a.tiff': TIFF, ...formulas },
    parts: {
      'ppt/drawings/old.vml':
        '<xml xmlns:v="urn:v" xmlns:o="urn:o"><v:shape id="_x0000_s1"><v:imagedata o:relid="face"/></v:shape></xml>',
      'ppt/drawings/_rels/old.vml.rels': relationsFile([['face', 'image', '../media/object.wmf']]),
    },
  });
  const { slide } = await deck.resources(1);
  for (const [id, right] of Object.entries({
    spId2: '00000000',
    'a.svg': '00000000',
    'a.tiff': '0000ffff',
  })) {
    // One point in the middle of each half. The ratio of 2 also shows that no margins were added
    // and that the container's size wasn't taken.
    const { width, height, colourAt } = await pictureAt(slide[id]!);
    expect([id, width / height, colourAt(0.25, 0.5), colourAt(0.75, 0.5)]).toEqual([
      id,
      2,
      'ff0000ff',
      right,
    ]);
  }
  // Equal files mean that the letter was read by its font and not as the accent that 0xb4 is
  // elsewhere.
  expect((await bytesAt(slide['times.wmf']!)).equals(await bytesAt(slide['cross.wmf']!))).toBe(true);
});

test('a hostile deck publishes nothing that runs or leads away, and its sound slides show', async () => {
  // Entities that would multiply a text if they were expanded.
  const entities = '<!DOCTYPE x [<!ENTITY a "aaaa"><!ENTITY b "&a;&a;&a;">]><p:sld>&b;</p:sld>';
  const script =
    '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><script>alert(1)</script></svg>';
  // Six slides: one with doubtful pictures and links, one with entities, one cut off in the
  // middle, one with 3000 groups inside each other, and two sound ones that must survive their
  // neighbours. `page.png` is really a web page.
  const deck = await convert(
    [
      {
        shapes: ['page.png', 'script.svg', 'away', 'escaped'].map((id, i) => picture(2 + i, BOX, id)),
        relations: [
          ['away', 'image', 'http://elsewhere.example/seen.png'],
          ['link', 'hyperlink', 'javascript:alert(1)'],
          ['escaped', 'image', '../../../../escaped.png'],
        ],
      },
      { raw: entities },
      { raw: '<p:sld><p:cSld' },
      `${'<p:grpSp>'.repeat(3000)}${'</p:grpSp>'.repeat(3000)}`,
      shape(2, BOX, { text: '<b>sound</b>', fill: solid('00FF00') }),
      text(2, BOX, 'sound too'),
    ],
    {
      media: { 'page.png': bytes('<html><script>alert(1)</script>'), 'script.svg': bytes(script) },
      parts: { '../../escaped.png': PNG },
    },
  );
  // The SVG alone has an address, and as a PNG, in which no script is left. The web page, the
  // picture elsewhere and the path that climbs out of the deck have none.
  expect((await deck.resources(1)).slide).toEqual({ 'script.svg': `${deck.base}/media/1.png` });
  // Read byte for byte as Latin-1, so that pictures can be searched as well as text.
  const published = Object.values(unzipSync(await bytesAt(`${deck.base}.zip`))).map((file) =>
    strFromU8(file, true),
  );
  expect(published.filter((file) => /alert|elsewhere|ENTITY/.test(file))).toEqual([]);
  // Looks through the whole data folder, as a path that climbs could end up beside the published
  // files.
  expect(readdirSync(running.host.settings.dataDir, { recursive: true }).join()).not.toContain('escaped');
  const words = await Promise.all(
    [2, 3, 4, 5, 6].map(async (n) => (await deck.xml(`slide/slide${n}.xml`)).find('a:t')?.text),
  );
  // Pages 2 to 4 say that they are damaged instead of ending the conversion. The tags in
  // `<b>sound</b>` come back as text and not as markup.
  expect(words).toEqual([
    ...Array<unknown>(3).fill(expect.stringContaining('damaged')),
    '<b>sound</b>',
    'sound too',
  ]);
});
