/*
 * Turns the files of a converted deck into slides that can be drawn. `loadSlide` gathers a slide's
 * files, parses them into nodes that share one style context, and adds animations, relationships
 * and resources. Masters, layouts, themes and other repeated texts are parsed once and kept for
 * later slides, but each slide wraps them in nodes of its own. Laid-out text and the next slide's
 * pictures are extras: when they fail, the slide still loads.
 */
import type { LogWriter } from '../../primitives';
import { createSlideAnimations, type SlideAnimations } from '../animation';
import type { RtcClient } from '../media';
import { colorMappingOf, createLayoutIndex, createSlidePickers } from '../style';
import type { PlaceholderIndex, SlideParts, UserFonts } from '../style';
import { parseXML, XMLNodeRuntime } from '../xml';
import type { PartKind, RawElement, XMLDocumentNode, XMLNode } from '../xml';
import { fetchJSON } from './fetch';
import { ResourcePreLoader } from './preloader';
import { ResourceLoader } from './resource-loader';
import { indexShapes, type ShapeIndex } from './shape-params';
import { fetchSlideFiles, type SlideFiles } from './slide-files';
import type { WrapResource } from './wrap-resource';

/** Parsed masters, layouts and themes that a deck keeps for its other slides. */
const SHARED_PARTS = 24;

/** One slide, ready to be drawn. Sizes are EMU. */
export interface SlideData {
  readonly uuid: string;
  readonly url: string;
  /** From 0. */
  readonly index: number;
  /** What the author sees on it: hidden slides count, and the deck says where it begins. */
  readonly number: number;
  readonly width: number;
  readonly height: number;
  /**
   * This node and those of the other parts are bound to this slide's style context. The same
   * master read through another slide may give other colours, so nodes must not be passed between
   * slides.
   */
  readonly masterXML: XMLDocumentNode;
  readonly masterIndex: PlaceholderIndex;
  readonly layoutXML: XMLDocumentNode;
  readonly layoutIndex: PlaceholderIndex;
  readonly mainXML: XMLDocumentNode;
  readonly themeXML: XMLDocumentNode;
  readonly slideXML: XMLDocumentNode;
  readonly tableStylesXML?: XMLDocumentNode;
  /** Relationship id → target. */
  readonly slideRefIndex: Readonly<Record<string, string | undefined>>;
  readonly resourceLoader: ResourceLoader;
  readonly animations: SlideAnimations;
  readonly preload: boolean;
  readonly logger?: LogWriter;
  readonly rtcClient?: RtcClient;
  /**
   * Absent when it is switched off, not offered by the package, or could not be fetched.
   */
  readonly WrapResource?: WrapResource;
}

/**
 * What the constructor copies in. A new public method of `PptDocument` has to be added to this
 * list, or each caller would have to supply it.
 */
type Deck = Omit<PptDocument, 'loadSlide' | 'fetchSlideInfo' | 'prefetch' | 'getShapeIndexMap'>;

/**
 * Gives nothing if the part is empty or lacks one of the two elements.
 */
export const shapeTreeOf = (part: XMLDocumentNode): XMLNode | undefined =>
  part.element?.childElementOptional('p:cSld', 'p:spTree');

function relationshipsOf({ element }: XMLDocumentNode): SlideData['slideRefIndex'] {
  // Without a prototype, an id such as `constructor` finds nothing unless the file has it. If an
  // id occurs twice, the later target wins.
  const index: Record<string, string | undefined> = Object.create(null);
  for (const { attr } of element?.elements ?? [])
    index[attr.getString('Id', '')] = attr.getStringOptional('Target');
  return index;
}

/** A converted deck. */
export class PptDocument {
  /**
   * `declare` only tells the compiler of the fields: their values come from `Object.assign` in the
   * constructor, which it can't see.
   */
  declare readonly url: string;
  declare readonly uuid: string;
  /** EMU. */
  declare readonly width: number;
  declare readonly height: number;
  declare readonly slidesCount: number;
  /** The place of each slide among all that the author has, from 1. Without it none is hidden. */
  declare readonly slideNumbers?: readonly number[];
  declare readonly userFonts?: UserFonts;
  declare readonly preload: boolean;
  declare readonly logger?: LogWriter;
  declare readonly resourceScheme?: string;
  /**
   * Kept as text, since each slide wraps it anew and its parsed form may have been dropped from
   * `shared` by then.
   */
  declare readonly mainXMLContent: string;
  declare readonly tableStylesXMLContent?: string;
  declare readonly rtcClient?: RtcClient;
  declare readonly useServerWrap: boolean;

  private readonly preloader: ResourcePreLoader;
  /** By their text, since every slide has its own copy of each file; the one used last comes last. */
  private readonly shared = new Map<string, RawElement | undefined>();

  /** Only a package that `offersWrap` is asked for laid-out text: a request that fails on every slide is noise. */
  constructor(
    deck: Deck,
    private readonly offersWrap = false,
    /** Files that are on their way already, by slide number. Each serves once. */
    private readonly ahead = new Map<number, Promise<SlideFiles>>(),
  ) {
    Object.assign(this, deck);
    this.preloader = new ResourcePreLoader(deck.resourceScheme);
  }

  /** `index` counts from 0. */
  async loadSlide(index: number): Promise<SlideData> {
    // Written as a negation so that `NaN`, for which every comparison is false, is refused too.
    if (!(index >= 0 && index < this.slidesCount))
      throw new Error(`index should be in 0 ~ ${this.slidesCount - 1}`);
    const files = await this.fetchSlideInfo(index + 1);
    // Index 0 is slide 1, so this asks for slide 2. It starts after this slide's own files have
    // come, and isn't awaited.
    if (this.preload) this.prefetchBehind(index + 2);

    const parts = this.parseParts(files);
    const { uuid, url, width, height, preload, logger, rtcClient } = this;
    const animations = createSlideAnimations(parts.slide, {
      slideContext: parts,
      slideWidth: width,
      slideHeight: height,
      shapeParamsIndex: this.getShapeIndexMap(parts.slide.childElement('p:sld', 'p:cSld', 'p:spTree')),
    });
    // The freeze is shallow: it fixes the fields, not the nodes behind them.
    return Object.freeze({
      uuid,
      url,
      index,
      number: this.numberOf(index, parts.main),
      width,
      height,
      preload,
      logger,
      rtcClient,
      animations,
      masterXML: parts.master,
      masterIndex: parts.masterIndex,
      layoutXML: parts.layout,
      layoutIndex: parts.layoutIndex,
      mainXML: parts.main,
      themeXML: parts.theme,
      slideXML: parts.slide,
      tableStylesXML: parts.tableStyles,
      slideRefIndex: relationshipsOf(new XMLNodeRuntime('slideRef').parse(files.slideRef)),
      resourceLoader: new ResourceLoader(files.resources, this.resourceScheme),
      WrapResource: files.wrap,
    });
  }

  /** `n` counts from 1. */
  async fetchSlideInfo(n: number) {
    const coming = this.ahead.get(n) ?? fetchSlideFiles(this.url, n, this.preloader, this.logger);
    // Removed before anything is awaited, so a second call fetches for itself, and a failed early
    // fetch can't spoil a later try.
    this.ahead.delete(n);
    // `fetchWrap` turns a failed request into `undefined`, so it is the slide's files that decide
    // whether this rejects.
    const [files, wrap] = await Promise.all([coming, this.fetchWrap(n)]);
    return { ...files, wrap };
  }

  /**
   * Resolves once the pictures have been started, not when they have come. A failure to get the
   * list of resources rejects; a failure of the pictures is only logged.
   */
  async prefetch(n: number): Promise<void> {
    if (n > this.slidesCount) return this.logger?.debug('no slide need prefetch');
    const resources = await this.preloader.fetchPageResource(this.url, n, this.logger);
    this.preloader.prefetchPageResource(resources).catch((error: unknown) => this.prefetchFailed(n, error));
    this.logger?.debug(`prefetch ${n} finish`);
  }

  getShapeIndexMap(spTree: XMLNode): ShapeIndex {
    return Object.freeze(indexShapes(spTree, { slideWidth: this.width, slideHeight: this.height }));
  }

  private numberOf(index: number, main: XMLDocumentNode): number {
    const first = main.element?.attr.getNumber('firstSlideNum', 1) ?? 1;
    // With `firstSlideNum` 5 and `slideNumbers` [1, 3], index 1 gives 5 - 1 + 3 = 7, as a hidden
    // slide lies between. Without `slideNumbers` it gives 5 - 1 + 2 = 6.
    return first - 1 + (this.slideNumbers?.[index] ?? index + 1);
  }

  private prefetchBehind(n: number): void {
    this.logger?.debug(`begin preload ${n}`);
    // The slide being loaded doesn't depend on this, so a failure goes no further than the debug
    // log.
    this.prefetch(n).catch((error: unknown) => this.prefetchFailed(n, error));
  }

  private prefetchFailed(n: number, error: unknown): void {
    this.logger?.debug(`prefetch ${n} error: `, error);
  }

  private async fetchWrap(n: number): Promise<WrapResource | undefined> {
    if (!this.useServerWrap || !this.offersWrap) return undefined;
    try {
      // The `await` is needed: a bare `return` of the promise would let its rejection slip past
      // the `catch`.
      return await fetchJSON(`${this.url}/wrap/wrap${n}.json`, this.logger);
    } catch (error) {
      this.logger?.warn(error);
      return undefined;
    }
  }

  /**
   * The nodes need the pickers, and the context that the pickers use holds those nodes. So the
   * pickers come first and get their context last; code that runs in between can't count on it.
   */
  private parseParts(files: Record<'slide' | 'layout' | 'master' | 'theme', string>): SlideParts {
    const pickers = createSlidePickers();
    // The parsed elements are common to several slides and must not be changed; only the nodes
    // around them belong to this one.
    const shared = (kind: PartKind, text: string) =>
      new XMLNodeRuntime(kind, pickers).adopt(this.parseShared(text));
    // Parsed directly, so that a slide's own text doesn't take a place from the shared parts.
    const slide = new XMLNodeRuntime('slide', pickers).parse(files.slide);
    const layout = shared('layout', files.layout);
    const master = shared('master', files.master);
    pickers.slideContext = Object.freeze({
      slide,
      layout,
      layoutIndex: createLayoutIndex(shapeTreeOf(layout)),
      master,
      masterIndex: createLayoutIndex(shapeTreeOf(master), master.element?.childElementOptional('p:txStyles')),
      masterThemeColorMapping: colorMappingOf(slide, layout, master),
      theme: shared('theme', files.theme),
      main: shared('main', this.mainXMLContent),
      tableStyles: this.tableStylesXMLContent ? shared('main', this.tableStylesXMLContent) : undefined,
      userFonts: this.userFonts,
    });
    return pickers.slideContext;
  }

  private parseShared(text: string): RawElement | undefined {
    // A text that parses to `undefined` counts as unknown and is parsed again each time.
    const root = this.shared.get(text) ?? parseXML(text);
    // Taking the text out and putting it back moves it to the end, even if it was there already.
    this.shared.delete(text);
    this.shared.set(text, root);
    // The 25th text pushes out the one unused for longest. That costs a new parse at most, since
    // slides that hold the old root keep it.
    if (this.shared.size > SHARED_PARTS) this.shared.delete(this.shared.keys().next().value!);
    return root;
  }
}
