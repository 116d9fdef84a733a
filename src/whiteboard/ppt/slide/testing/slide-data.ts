/*
 * Builds one slide for a test from fragments of XML. The shapes, steps and relationships of the
 * source go into a slide on a blank layout, master and theme, and a real `PptDocument` loads the
 * result. Its fetch method is replaced on the instance, so the strings made here take the place of
 * downloaded ones.
 */
import {
  BLANK_LAYOUT,
  BLANK_MASTER,
  BLANK_THEME,
  shapeTree,
} from '../../../../../local-services/files/conversion/pptx/blank';
import { relationsFile, type SlideSource } from '../../../../../local-services/files/testing/deck';
import { emu } from '../../../../../local-services/files/testing/shapes';
import { timing } from '../../../../../local-services/files/testing/timing';
import { PptDocument, ResourcePreLoader, type SlideData } from '../../document';
import { XMLNodeRuntime } from '../../xml';

const corner = (x: string, y: string) => `<lnTo><pt x="${x}" y="${y}"/></lnTo>`;
const PRESETS = `<presetShapeDefinitons><rect><pathLst><path><moveTo><pt x="l" y="t"/></moveTo>
  ${corner('r', 't')}${corner('r', 'b')}${corner('l', 'b')}<close/></path></pathLst></rect></presetShapeDefinitons>`;

interface Options extends Pick<SlideData, 'rtcClient' | 'logger'> {
  /** Resource id → address. */
  resources?: Record<string, string>;
}

/** The second slide of the deck "deck", 960 by 540 pixels, loaded without a CDN. */
export function slideData(
  source: SlideSource,
  { resources = {}, ...rest }: Options = {},
): Promise<SlideData> {
  // The definitions sit on the class and are shared by all decks, so a set that is already there
  // is kept and nothing is parsed twice.
  ResourcePreLoader.presetShapeDefinitons ??= new XMLNodeRuntime('slide').parse(PRESETS).element;
  const deck = new PptDocument({
    url: '',
    uuid: 'deck',
    width: emu(960),
    height: emu(540),
    slidesCount: 3,
    preload: false,
    useServerWrap: false,
    mainXMLContent: '<p:presentation/>',
    ...rest,
  });
  // One string and a list of strings both end as one run of markup; without shapes the tree stays
  // empty.
  const shapes = shapeTree([source.shapes ?? []].flat().join(''));
  deck.fetchSlideInfo = async () => ({
    slide: `<p:sld><p:cSld>${shapes}</p:cSld>${timing(source.steps ?? [], source.triggers ?? [])}</p:sld>`,
    slideRef: relationsFile(source.relations ?? []),
    layout: BLANK_LAYOUT,
    master: BLANK_MASTER,
    theme: BLANK_THEME,
    resources: { slide: resources },
    wrap: undefined,
  });
  // Slides count from 0, so 1 is the middle one of three and has a neighbour on either side.
  return deck.loadSlide(1);
}
