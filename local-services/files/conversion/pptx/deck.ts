import { REASONS, Unconvertible, type Limits } from '../job';
import type { OfficeFile } from '../office-file';
import { fragment, type Tag } from '../xml';
import { BLANK_LAYOUT, BLANK_MASTER, BLANK_THEME, damagedSlide } from './blank';
import { prepareSheet, type Sheet } from './sheet';

/** EMU: 4 by 3, which holds for a deck that names no size. */
const DEFAULT_SIZE = { cx: 9_144_000, cy: 6_858_000 };
/** EMU: the format allows from one inch to 56. */
const SHORTEST_SIDE = 914_400;
export const LONGEST_SIDE = 51_206_400;

export const EMU_PER_PIXEL = 9525;

/** In this order each leads to the next. */
export const LAYERS = ['slide', 'layout', 'master', 'theme'] as const;
export type Layer = (typeof LAYERS)[number];

const ROOTS = { slide: 'p:sld', layout: 'p:sldLayout', master: 'p:sldMaster', theme: 'a:theme' };

export interface DeckSlide {
  /** Its place among all slides of the deck, from 1. */
  number: number;
  /** Of the file; none where the deck lacks it. */
  parts: Record<Layer, string | undefined>;
  sheets: Record<Layer, Sheet>;
}

/** A presentation's slides, each with all that it inherits from. */
export class Deck {
  readonly presentation: Tag;
  /** EMU. */
  readonly width: number;
  readonly height: number;
  readonly main: string;
  private readonly shared = new Map<string, Sheet>();

  constructor(
    readonly file: OfficeFile,
    private readonly limits: Limits,
  ) {
    const presentation = file.xml(file.mainPart);
    if (presentation?.name !== 'p:presentation') throw new Unconvertible(REASONS.damaged);
    this.main = file.mainPart!;
    this.presentation = presentation;
    // Fonts are not passed on, and neither is the hash of the password for changing the deck.
    presentation.remove(({ name }) => /^p:(embeddedFontLst|modifyVerifier|extLst)$/.test(name));
    const side = (name: 'cx' | 'cy') => {
      const length = presentation.child('p:sldSz')?.number(name) || DEFAULT_SIZE[name];
      return Math.min(LONGEST_SIDE, Math.max(SHORTEST_SIDE, length));
    };
    [this.width, this.height] = [side('cx'), side('cy')];
  }

  /** Those that the teacher didn't hide. One that can't be read says so on its page. */
  readSlides(): DeckSlide[] {
    const listed = this.presentation.child('p:sldIdLst')?.children ?? [];
    if (listed.length > this.limits.pages) throw new Unconvertible(REASONS.tooManyPages(this.limits.pages));
    let damaged = 0;
    const slides = listed.flatMap(({ attributes }, index) => {
      const part = this.file.target(this.main, attributes['r:id']);
      const root = this.rootOf('slide', part);
      if (root?.flag('show') === false) return [];
      if (!root) damaged++;
      return { number: index + 1, ...this.slideOf(part, root) };
    });
    if (slides.length === damaged) throw new Unconvertible(damaged ? REASONS.damaged : REASONS.noSlides);
    const full = slides.find((slide) => this.isTooFull(slide));
    if (full) throw new Unconvertible(REASONS.tooFull(full.number));
    return slides;
  }

  /** One such slide would hold up every page in the class. */
  private isTooFull({ sheets }: DeckSlide): boolean {
    return LAYERS.reduce((sum, layer) => sum + sheets[layer].effort, 0) > this.limits.slideEffort;
  }

  private slideOf(slide: string | undefined, root: Tag | undefined): Omit<DeckSlide, 'number'> {
    const { file } = this;
    const layout = file.related(slide, 'slideLayout');
    const master = file.related(layout, 'slideMaster') ?? file.related(this.main, 'slideMaster');
    const theme = file.related(master, 'theme') ?? file.related(this.main, 'theme');
    const sheets = {
      slide: prepareSheet(file, slide ?? '', root ?? fragment(damagedSlide(this.width, this.height))),
      layout: this.sharedSheet('layout', layout, BLANK_LAYOUT),
      master: this.sharedSheet('master', master, BLANK_MASTER),
      theme: this.sharedSheet('theme', theme, BLANK_THEME),
    };
    return { parts: { slide, layout, master, theme }, sheets };
  }

  private sharedSheet(layer: Layer, part: string | undefined, blank: string): Sheet {
    const key = `${layer} ${part}`;
    if (!this.shared.has(key))
      this.shared.set(key, prepareSheet(this.file, part ?? '', this.rootOf(layer, part) ?? fragment(blank)));
    return this.shared.get(key)!;
  }

  private rootOf(layer: Layer, part: string | undefined): Tag | undefined {
    const root = this.file.xml(part);
    const content = layer === 'theme' ? root?.child('a:themeElements') : root?.child('p:cSld', 'p:spTree');
    return content && root?.name === ROOTS[layer] ? root : undefined;
  }
}
