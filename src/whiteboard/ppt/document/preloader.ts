import { hosts } from '../../../wire/settings';
import type { LogWriter } from '../../primitives';
import { parseXML, XMLNodeRuntime, type XMLNode } from '../xml';
import { fetchJSON, fetchText, withScheme } from './fetch';
import type { ResourceGroup, Resources } from './resource-loader';

const PRESETS_PATH = '/publicFiles/xml/PresetShapeDefinitions.xml';
const PRESETS_KEY = 'PresetShapeDefinitions';

/** The share of the pages that are done, with two decimals: "0.50". */
export type PreloadProgress = (fraction: string) => void;

/** Fills the page's caches ahead of need, and holds the shapes that all decks share. */
export class ResourcePreLoader {
  /** Spelt as the standard's file spells its root. */
  static presetShapeDefinitons?: XMLNode;
  private static presetText?: string;

  constructor(private readonly resourceScheme?: string) {}

  async loadSildraPSD(preload: boolean, logger?: LogWriter): Promise<void> {
    if (preload && this.takeStoredPresets(logger)) return;
    const text = await fetchText(withScheme(hosts.conversionCdn + PRESETS_PATH, this.resourceScheme), logger);
    this.takePresets(text);
    try {
      if (preload) localStorage.setItem(PRESETS_KEY, text);
    } catch (error) {
      logger?.warn('preset shapes are not stored: ', error);
    }
  }

  async preLoad(
    _first: unknown,
    url: string,
    count: number,
    { logger, preloadProgress }: { logger?: LogWriter; preloadProgress?: PreloadProgress },
  ): Promise<void> {
    try {
      for (const [index, page] of (await this.fetchAllResourceUrl(url, count, logger)).entries()) {
        await this.prefetchPageResource(page);
        preloadProgress?.(((index + 1) / count).toFixed(2));
      }
    } catch (error) {
      logger?.warn('preload error: ', error);
    }
  }

  fetchAllResourceUrl(url: string, count: number, logger?: LogWriter): Promise<Resources[]> {
    return Promise.all(Array.from({ length: count }, (_, i) => this.fetchPageResource(url, i + 1, logger)));
  }

  fetchPageResource(url: string, n: number, logger?: LogWriter): Promise<Resources> {
    return fetchJSON(`${url}/resources/resource${n}.json`, logger);
  }

  async prefetchPageResource(resources: Resources): Promise<void> {
    await Promise.all(Object.values(resources).map((group) => this.prefetchResource(group)));
  }

  /** Films are left out: they are large, and play while they arrive. */
  async prefetchResource(group: ResourceGroup): Promise<void> {
    const urls = Object.values(group).filter((url) => !url.endsWith('.mp4'));
    await Promise.all(urls.map((url) => this.fetch(withScheme(url, this.resourceScheme))));
  }

  async fetch(url: string): Promise<void> {
    try {
      // Only what was read to its end is cached.
      await (await fetch(url)).body?.pipeTo(new WritableStream());
    } catch (error) {
      console.debug('cache fail', error);
    }
  }

  /** The store may be closed to an embedded page, or hold something spoilt. */
  private takeStoredPresets(logger?: LogWriter): boolean {
    try {
      const stored = localStorage.getItem(PRESETS_KEY);
      if (stored) this.takePresets(stored);
      return Boolean(stored);
    } catch (error) {
      logger?.warn('stored preset shapes are of no use: ', error);
      return false;
    }
  }

  private takePresets(text: string): void {
    if (text === ResourcePreLoader.presetText) return;
    const parsed = new XMLNodeRuntime('slide').adopt(parseXML(text, { isCatalogue: true }));
    ResourcePreLoader.presetShapeDefinitons = parsed.childElement('presetShapeDefinitons');
    ResourcePreLoader.presetText = text;
  }
}
