/*
 * Builds a converted package as strings and serves it through a stubbed global `fetch`, so that
 * tests run the real loading code without a network. The small builders at the end produce the XML
 * that goes into a part's `shapes`. Text and attributes are inserted as they are, so the caller
 * escapes characters such as `&`.
 */
import presets from 'modern-openxml/presetShapeDefinitions';
import { onTestFinished, vi } from 'vitest';
import {
  BLANK_THEME,
  COLOUR_MAP,
  shapeTree,
} from '../../../../../local-services/files/conversion/pptx/blank';
import { emu } from '../../../../../local-services/files/testing/shapes';
import { loadPPT, type SlideData } from '..';

// A converted package of 960 by 540 pixels, served from memory. All its slides are the same.

export const BASE = 'https://cdn.test/dynamicConvert/deck';

interface Part {
  shapes?: string;
  /** Attributes of the root. */
  attributes?: string;
  /** A `p:bg`. */
  background?: string;
  /** What follows the `p:cSld`. */
  after?: string;
}

export interface PackageSource {
  slide?: Part;
  layout?: Part;
  master?: Part;
  /**
   * The content of the `a:tblStyleLst`, without the element itself.
   */
  tableStyles?: string;
  resources?: object;
  /**
   * Laid over the default `info.json` field by field, so a test names only what differs.
   */
  info?: object;
  /** More files by their paths, or others in place of ours; null leaves one out. */
  files?: Record<string, string | null>;
}

/**
 * `map` stands between the `p:cSld` and `after`; only the master passes one.
 */
const part = (tag: string, { shapes, attributes = '', background = '', after = '' }: Part = {}, map = '') =>
  `<${tag} ${attributes}><p:cSld>${background}${shapeTree(shapes)}</p:cSld>${map}${after}</${tag}>`;

function filesOf(source: PackageSource): Record<string, string | null> {
  const ofSlide = (n: number) => ({
    [`slide/slide${n}.xml`]: part('p:sld', source.slide),
    [`slideRef/slideRef${n}.xml`]:
      '<Relationships><Relationship Id="jump2" Target="slide2.xml"/></Relationships>',
    [`layout/layout${n}.xml`]: part('p:sldLayout', source.layout),
    [`master/master${n}.xml`]: part('p:sldMaster', source.master, COLOUR_MAP),
    [`theme/theme${n}.xml`]: BLANK_THEME,
    [`resources/resource${n}.json`]: JSON.stringify(source.resources ?? {}),
  });
  // Later entries win, so `source.files` comes last to replace or remove the defaults. Its 720 by
  // 405 is three quarters of the size in pixels.
  return {
    'info.json': JSON.stringify({ width: 720, height: 405, totalPageSize: 2, fonts: [], ...source.info }),
    'pptxml/ppt.xml': '<p:presentation><p:defaultTextStyle/></p:presentation>',
    'table/tableStyles.xml': `<a:tblStyleLst>${source.tableStyles ?? ''}</a:tblStyleLst>`,
    ...ofSlide(1),
    ...ofSlide(2),
    ...source.files,
  };
}

/** Until the test ends. Gives the list of the addresses that are asked for. */
export function servePackage(source: PackageSource = {}): string[] {
  // Built once per call, so changing `source` afterwards has no effect on what is served.
  const files = filesOf(source);
  const asked: string[] = [];
  vi.stubGlobal('fetch', (url: string) => {
    // Noted before the lookup, so addresses that end in a 404 are listed too. The caller holds
    // this same array and sees it grow.
    asked.push(url);
    // An address outside `BASE` keeps its full length, matches no path and gets a 404, as a null
    // entry does.
    const text = url.endsWith('/PresetShapeDefinitions.xml') ? presets : files[url.replace(`${BASE}/`, '')];
    return Promise.resolve(new Response(text, { status: text ? 200 : 404 }));
  });
  // Needs a running test, so `servePackage` can't be called at module level. It takes back every
  // global stubbed through `vi`, including the test's own.
  onTestFinished(() => void vi.unstubAllGlobals());
  return asked;
}

/**
 * The stub has to be in place before `loadPPT` makes its first request.
 */
export async function loadSlide(source: PackageSource, index = 0): Promise<SlideData> {
  servePackage(source);
  return (await loadPPT(BASE, 'deck')).loadSlide(index);
}

/** Pixels. */
export const xfrm = ([x, y, width, height]: number[], attributes = '', more = '') =>
  `<a:xfrm ${attributes}><a:off x="${emu(x!)}" y="${emu(y!)}"/><a:ext cx="${emu(width!)}" cy="${emu(height!)}"/>${more}</a:xfrm>`;

interface ShapeSource {
  /** Attributes of its `p:ph`. */
  placeholder?: string;
  properties?: string;
  style?: string;
  /** The content of its `p:txBody`. */
  body?: string;
}

/**
 * Without `style` or `body` the element is left out altogether, not written empty.
 */
export const sp = (id: number, { placeholder, properties = '', style, body }: ShapeSource) =>
  `<p:sp><p:nvSpPr><p:cNvPr id="${id}"/><p:nvPr>${placeholder ? `<p:ph ${placeholder}/>` : ''}</p:nvPr></p:nvSpPr>
    <p:spPr>${properties}</p:spPr>${style ? `<p:style>${style}</p:style>` : ''}${body ? `<p:txBody>${body}</p:txBody>` : ''}</p:sp>`;

/**
 * `properties` is the content of the `p:grpSpPr`, usually an `xfrm` whose `more` holds the
 * children's offset and size; `attributes` go on the `p:cNvPr`.
 */
export const group = (id: number, properties: string, members: string, attributes = '') =>
  `<p:grpSp><p:nvGrpSpPr><p:cNvPr id="${id}" ${attributes}/></p:nvGrpSpPr><p:grpSpPr>${properties}</p:grpSpPr>${members}</p:grpSp>`;

export const run = (text: string, properties = '<a:rPr/>') => `<a:r>${properties}<a:t>${text}</a:t></a:r>`;

/**
 * `properties` belong to the paragraph; the run keeps its default ones.
 */
export const paragraph = (text: string, properties = '') => `<a:p>${properties}${run(text)}</a:p>`;
