import type { LogWriter } from '../../primitives';
import type { LoadParams, PptDocument, SlideData } from '../document';
import type * as Renderer from '../index';
import { packageAddress } from '../package-address';
import { Recent } from './recent';
import type { SlideUrl } from './slide-url';

/** Ms after which a slide counts as failed: steps wait for one that is still loading. */
const LOAD_TIMEOUT_MS = 15_000;
/** Ms that a slide waits for its pictures, so that it appears in one piece. */
const PICTURES_WAIT_MS = 250;

const KEPT_DECKS = 4;
const KEPT_SLIDES = 8;

export type PptRenderer = Pick<typeof Renderer, 'loadPPT' | 'Slide'>;

export interface LoadedSlide {
  readonly data: SlideData;
  readonly Slide: typeof Renderer.Slide;
  /** Held so that the browser keeps them at hand. */
  readonly pictures: readonly HTMLImageElement[];
}

export interface SlideLoaderOptions {
  /** The whole deck's pictures are fetched ahead. */
  preload?: boolean;
  userFonts?: Readonly<Record<string, string>>;
  pptParams?: Pick<LoadParams, 'useServerWrap' | 'rtcClient'>;
  logger?: LogWriter;
  /** From 0 to 1. */
  onPPTLoadProgress?(uuid: string, progress: number): void;
}

interface Hooks {
  onSlideReady(uuid: string, index: number): void;
  onSlideFailed(uuid: string, index: number): void;
}

const packageOf = ({ host, directoryPath, uuid }: SlideUrl) => packageAddress(host, directoryPath + uuid);
const keyOf = (url: SlideUrl, index = url.index) => `${packageOf(url).url}/${index}`;

function within<T>(ms: number, work: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(`no answer within ${ms} ms`)), ms);
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

async function fetchPictures({ resourceLoader }: SlideData): Promise<HTMLImageElement[]> {
  const pictures = resourceLoader.pictureURLs().map((src) => Object.assign(new Image(), { src }));
  // The slide is shown all the same, and what is late comes after it.
  await within(PICTURES_WAIT_MS, Promise.allSettled(pictures.map((one) => one.decode()))).catch(() => {});
  return pictures;
}

/** Fetches slides and keeps the last few. A failure is not kept: the next question tries again. */
export class SlideLoader {
  private readonly decks = new Recent<Promise<PptDocument>>(KEPT_DECKS);
  private readonly slides = new Recent<LoadedSlide>(KEPT_SLIDES);
  private readonly loading = new Map<string, Promise<LoadedSlide>>();

  constructor(
    private readonly renderer: PptRenderer,
    private readonly options: SlideLoaderOptions,
    private readonly hooks: Hooks,
  ) {}

  /** Nothing until the slide is loaded; the question starts that. */
  getPptStateWithSlideUrl(url: SlideUrl): LoadedSlide | undefined {
    const slide = this.peek(url);
    if (!slide) this.loadAside(url, url.index);
    return slide;
  }

  peek(url: SlideUrl): LoadedSlide | undefined {
    return this.slides.get(keyOf(url));
  }

  /** The slide at `index` of the address's deck. */
  async load(url: SlideUrl, index = url.index): Promise<LoadedSlide> {
    const key = keyOf(url, index);
    const known = this.slides.get(key) ?? this.loading.get(key);
    if (known) return known;
    const loading = this.loadAndTell(url, index);
    this.loading.set(key, loading);
    return loading;
  }

  /** So that the next page turn has nothing to wait for. */
  loadNeighbours(url: SlideUrl): void {
    const loadIn = ({ slidesCount }: PptDocument) => {
      for (const index of [url.index + 1, url.index - 1])
        if (index >= 0 && index < slidesCount) this.loadAside(url, index);
    };
    this.deckOf(url).then(loadIn, () => {});
  }

  /** The hooks tell how it ends. */
  private loadAside(url: SlideUrl, index: number): void {
    this.load(url, index).catch(() => {});
  }

  private async loadAndTell(url: SlideUrl, index: number): Promise<LoadedSlide> {
    const key = keyOf(url, index);
    const fetching = within(LOAD_TIMEOUT_MS, this.fetchSlide(url, index));
    const slide = await fetching
      .finally(() => this.loading.delete(key))
      .catch((error: unknown) => {
        this.options.logger?.warn(`slide ${index + 1} of ${url.uuid} is not loaded:`, error);
        this.hooks.onSlideFailed(url.uuid, index);
        throw error;
      });
    this.slides.set(key, slide);
    this.hooks.onSlideReady(url.uuid, index);
    return slide;
  }

  private async fetchSlide(url: SlideUrl, index: number): Promise<LoadedSlide> {
    const data = await (await this.deckOf(url)).loadSlide(index);
    return { data, Slide: this.renderer.Slide, pictures: await fetchPictures(data) };
  }

  private deckOf(url: SlideUrl): Promise<PptDocument> {
    const key = packageOf(url).url;
    const known = this.decks.get(key);
    if (known) return known;
    const deck = within(LOAD_TIMEOUT_MS, this.fetchDeck(url));
    this.decks.set(key, deck);
    deck.catch(() => this.decks.delete(key));
    return deck;
  }

  private async fetchDeck(slide: SlideUrl): Promise<PptDocument> {
    const { preload, userFonts, pptParams, logger } = this.options;
    const { url, scheme } = packageOf(slide);
    const onProgress = (share: string) => this.options.onPPTLoadProgress?.(slide.uuid, Number(share));
    const params = { ...pptParams, scheme, firstIndex: slide.index };
    return this.renderer.loadPPT(url, slide.uuid, preload, onProgress, userFonts, logger, params);
  }
}
