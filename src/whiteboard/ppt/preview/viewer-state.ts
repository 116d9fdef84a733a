/*
 * Holds what the preview shows and loads it. Page requests meet in `goTo`, which loads the slide,
 * publishes it, and then fetches the notes separately. The deck is opened by the first load that
 * succeeds and is kept for later pages. The drawn slide uses the same object as its state adapter,
 * so its steps land in `pptState` and its page requests come back to `goTo`.
 */
import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { MissingFile } from '../../../base/missing-files';
import type { ConversionStatus, ConvertedFile, NoteParagraph } from '../../../wire/conversion';
import type { LogWriter } from '../../primitives';
import { fetchJSON, loadPPT, type PptDocument, type SlideData } from '../document';
import { packageAddress, type PackageAddress } from '../package-address';
import type { PptState, SlideStateAdapter } from '../slide';
import type { UserFonts } from '../style';

export interface ViewerSource {
  conversion: Pick<ConversionStatus, 'uuid' | 'status'> & {
    progress?: Pick<ConversionStatus['progress'], 'convertedFileList'>;
  };
  userFonts?: UserFonts;
  logger?: LogWriter;
}

/** The folder of the page's file. */
function packageOf({ conversionFileUrl }: ConvertedFile): PackageAddress {
  const { host, pathname } = new URL(conversionFileUrl.replace(/^pptx:/i, 'https:'));
  return packageAddress(host, pathname.replace(/\/[^/]+\/?$/, ''));
}

/** What the viewer shows. It is also the host of its slide. */
export class ViewerState implements SlideStateAdapter {
  readonly pages: readonly ConvertedFile[];
  readonly disableInteractive = false;
  /** None when the page couldn't be loaded. */
  slide: SlideData | undefined = undefined;
  index = 0;
  pptState: PptState | undefined = undefined;
  notes: readonly NoteParagraph[] = [];
  isLoading = false;
  isSidebarShown = false;
  isNoteShown = false;
  private deck: PptDocument | undefined = undefined;
  private isClosed = false;
  /**
   * The callback reads `index` when it runs, so it asks for the page that is current then, not the
   * one that was current when this was built.
   */
  private readonly missing = new MissingFile(() => void this.goTo(this.index));

  constructor(private readonly source: ViewerSource) {
    const { status, progress } = source.conversion;
    // An unfinished conversion counts as having no pages, and `goTo` then does nothing.
    this.pages = status === 'finished' ? (progress?.convertedFileList ?? []) : [];
    // These values are replaced whole, so MobX tracks the reference and leaves their contents
    // unwrapped.
    const records = { slide: observableRef, pptState: observableRef, notes: observableRef };
    makeAutoObservable<this, 'deck' | 'missing' | 'source'>(this, {
      ...records,
      pages: false,
      deck: false,
      missing: false,
      source: false,
    });
  }

  get hasThumbnails(): boolean {
    return this.pages.some(({ preview }) => preview);
  }

  /** What is asked for while a page loads is dropped. */
  async goTo(index: number): Promise<void> {
    // An index outside the deck finds no page. That is why the previous and next methods need no
    // check of their own at either end.
    const page = this.pages[index];
    if (!page || this.isLoading) return;
    // Set before the first await, so that a second call finds it at once.
    this.isLoading = true;
    const slide = await this.loadSlide(page, index);
    if (slide) this.missing.forget();
    else if (!this.isClosed) this.missing.failed();
    // One action for all four, so no observer sees the new index beside the old slide. Loading
    // ends here, before the notes are there, so slow notes don't hold up the next page turn.
    runInAction(() => Object.assign(this, { slide, index, isLoading: false, isNoteShown: false }));
    const notes = await this.loadNotes(page, index);
    // Another page may have been opened meanwhile; notes that arrive for a page already left are
    // dropped.
    if (index === this.index) runInAction(() => (this.notes = notes));
  }

  close(): void {
    this.isClosed = true;
    this.missing.forget();
  }

  toggleSidebar(): void {
    // Opens only when there are thumbnails, while closing works in either case. `toggleNote`
    // follows the same rule.
    this.isSidebarShown = this.hasThumbnails && !this.isSidebarShown;
  }

  toggleNote(): void {
    this.isNoteShown = this.notes.length > 0 && !this.isNoteShown;
  }

  /**
   * One slide is shown at a time, so the deck and the index aren't needed to file the state.
   */
  setState(_uuid: string, _index: number, pptState: PptState): void {
    this.pptState = pptState;
  }

  onPageToPrev(): void {
    void this.goTo(this.index - 1);
  }

  onPageToNext(): void {
    void this.goTo(this.index + 1);
  }

  onPageJumpTo(_uuid: string, slideNumber: number): void {
    // Slide numbers count from one, `index` from zero.
    void this.goTo(slideNumber - 1);
  }

  setSlideStateAdapterCallbacks(): void {}

  private async loadSlide(page: ConvertedFile, index: number): Promise<SlideData | undefined> {
    const { conversion, userFonts, logger } = this.source;
    try {
      const { url, scheme } = packageOf(page);
      const params = { scheme, useServerWrap: true };
      // Assigned only once the deck has loaded: after a failure the next request opens it anew.
      // `isLoading` keeps two requests from opening it at once.
      this.deck ??= await loadPPT(url, conversion.uuid, true, undefined, userFonts, logger, params);
      return await this.deck.loadSlide(index);
    } catch (error) {
      logger?.warn(`slide ${index + 1} of ${conversion.uuid} is not loaded:`, error);
      return undefined;
    }
  }

  /** A page without a notes file has no notes. */
  private async loadNotes(page: ConvertedFile, index: number): Promise<NoteParagraph[]> {
    try {
      // The files count from one, so the page at index 0 reads note1.json.
      const notes = await fetchJSON<NoteParagraph[]>(`${packageOf(page).url}/notes/note${index + 1}.json`);
      return Array.isArray(notes) ? notes : [];
    } catch {
      return [];
    }
  }
}
