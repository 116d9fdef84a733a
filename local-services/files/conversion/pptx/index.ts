/*
 * Turns a deck into the files that the viewer fetches and returns one entry for each slide that is
 * shown. The constructor reads the slides; `run` then writes what the whole deck shares, lets the
 * office program draw the frames, and writes the slides one by one. The drawn frames travel
 * through a map by their tags, so they must be there before the first slide lists its resources.
 * When the office program fails, the rest is still written.
 */
import type { ConvertedFile } from '../../../../src/wire/conversion';
import type { Job, Reporter } from '../job';
import { NoOffice, OFFICE_ADVICE } from '../office';
import type { OfficeFile } from '../office-file';
import type { Output } from '../output';
import { Tag } from '../xml';
import { Deck, EMU_PER_PIXEL, LAYERS, type DeckSlide } from './deck';
import type { PlacedFrame } from './frame-deck';
import { Media } from './media';
import { notesOf } from './notes';
import type { Sheet } from './sheet';
import { completeTableStyles } from './table-styles';

/**
 * `info.json` counts in points, the returned pages in pixels: a deck 9,144,000 EMU wide is 720
 * points.
 */
const EMU_PER_POINT = 12_700;

/** Writes a deck in the layout that the renderer reads: for slide N, the files N of every folder. */
class Packer {
  private readonly deck: Deck;
  private readonly slides: DeckSlide[];
  private readonly media: Media;
  /**
   * Addresses of the pictures, by the frame's own tag object; a clone of the tag would not be
   * found.
   */
  private readonly drawn = new Map<Tag, string>();

  constructor(
    private readonly file: OfficeFile,
    private readonly job: Job,
    private readonly output: Output,
    private readonly reporter: Reporter,
  ) {
    this.deck = new Deck(file, job.limits);
    this.slides = this.deck.readSlides();
    this.media = new Media(file.archive, output, reporter);
  }

  async run(): Promise<ConvertedFile[]> {
    const { deck, slides } = this;
    this.reporter.progress(0, slides.length);
    this.writeDeck();
    // Before the first `writeSlide`: a frame without a picture by then is missing from its slide's
    // resources, and no error says so.
    await this.drawBareFrames();
    const thumbnails = this.job.preview ? await this.drawThumbnails() : [];
    for (const [index, slide] of slides.entries()) {
      // One at a time: `Media` looks for a part and then publishes it, so two slides at once could
      // publish a shared picture twice.
      await this.writeSlide(slide, index + 1);
      this.reporter.progress(index + 1, slides.length);
    }
    // Only the scheme of the address changes, and pages count from 1. Previews stay empty when
    // none were asked for or drawing them failed.
    return slides.map((_, index) => ({
      width: deck.width / EMU_PER_PIXEL,
      height: deck.height / EMU_PER_PIXEL,
      conversionFileUrl: `${this.job.address.replace(/^\w+/, 'pptx')}/${index + 1}.slide`,
      preview: thumbnails?.[index] ?? '',
    }));
  }

  private async drawBareFrames(): Promise<void> {
    const frames = new Map<Tag, PlacedFrame>();
    for (const { parts, sheets } of this.slides)
      for (const layer of LAYERS)
        for (const bare of sheets[layer].bareFrames)
          frames.set(bare.frame, { ...bare, part: parts[layer]!, layout: parts.layout });
    if (!frames.size) return;
    await this.withOffice(async ({ drawFrames }) => {
      // Kept as they arrive: `drawFrames` throws a failure after its last frame, and the pictures
      // that did come stay in use.
      for await (const [{ frame }, png] of drawFrames(this.deck, this.job, [...frames.values()]))
        this.drawn.set(frame, this.media.add(png));
    });
  }

  private drawThumbnails(): Promise<string[] | undefined> {
    return this.withOffice(({ drawThumbnails }) =>
      drawThumbnails(this.deck, this.job, this.slides.length, this.output),
    );
  }

  /** A deck can be shown without what the office program adds. */
  private async withOffice<T>(draw: (pictures: typeof import('./office-pictures')) => Promise<T>) {
    try {
      // Loaded inside the `try`, so that a library that fails to load costs pictures and not the
      // conversion.
      return await draw(await import('./office-pictures'));
    } catch (error) {
      const trouble = `The office program couldn't draw for conversion ${this.job.uuid}: ${(error as Error).message}`;
      this.reporter.advise(error instanceof NoOffice ? OFFICE_ADVICE : trouble);
      return undefined;
    }
  }

  private writeDeck(): void {
    const { deck, file, output, slides } = this;
    const [width, height] = [deck.width / EMU_PER_POINT, deck.height / EMU_PER_POINT];
    const slideNumbers = slides.map(({ number }) => number);
    const info = { width, height, totalPageSize: slides.length, slideNumbers, fonts: [] };
    output.put('info.json', JSON.stringify(info));
    output.put('pptxml/ppt.xml', deck.presentation.toDocument());
    const named = slides.flatMap(({ sheets }) => LAYERS.flatMap((layer) => sheets[layer].tableStyles));
    const stored = file.xml(file.related(deck.main, 'tableStyles'));
    output.put('table/tableStyles.xml', completeTableStyles(stored, new Set(named)).toDocument());
  }

  private async writeSlide({ parts, sheets }: DeckSlide, page: number): Promise<void> {
    const { file, output } = this;
    const resources: Record<string, object> = {};
    for (const layer of LAYERS) {
      output.put(`${layer}/${layer}${page}.xml`, sheets[layer].xml);
      resources[layer] = await this.resourcesOf(sheets[layer]);
    }
    output.put(`resources/resource${page}.json`, JSON.stringify(resources));
    output.put(`slideRef/slideRef${page}.xml`, this.jumpsOf(parts.slide).toDocument());
    output.put(
      `notes/note${page}.json`,
      JSON.stringify(notesOf(file.xml(file.related(parts.slide, 'notesSlide')))),
    );
  }

  private async resourcesOf({ media, bareFrames }: Sheet): Promise<object> {
    const addresses = bareFrames.map(({ resourceId, frame }) => [resourceId, this.drawn.get(frame)]);
    for (const [id, part] of media) addresses.push([id, await this.media.addressOf(part)]);
    // An id without an address is left out, and of two equal ids the later one wins.
    return Object.fromEntries(addresses.filter(([, address]) => address)) as object;
  }

  /** Links to slides that are shown, by their page numbers. No other link is handed on. */
  private jumpsOf(slide: string | undefined): Tag {
    const jumps = (slide ? this.file.relations(slide) : []).flatMap(({ id, target }) => {
      // A target that isn't shown gives -1 + 1 = 0 and is dropped. With slide 2 hidden, a link to
      // slide 3 becomes `slide2.xml`.
      const page = this.slides.findIndex(({ parts }) => parts.slide === target) + 1;
      return page ? new Tag('Relationship', { Id: id, Target: `slide${page}.xml` }) : [];
    });
    return new Tag('Relationships', {}, jumps);
  }
}

export const convertDeck = (file: OfficeFile, job: Job, output: Output, reporter: Reporter) =>
  new Packer(file, job, output, reporter).run();
