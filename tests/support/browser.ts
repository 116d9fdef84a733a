import { chromium, type Browser, type BrowserContext, type Page } from 'playwright-core';
import { chromiumPath, FAKE_MEDIA } from '../../tools/chromium.js';
import { keepMedia, readConnections, readTracks, type ConnectionState, type TrackState } from './page-media';

let shared: Promise<Browser> | undefined;

/**
 * The one Chromium of a test file, with a moving picture as camera and a beep as microphone. It lends
 * its microphone to 16 pages at most: larger classes need `launchBrowser` for a second one.
 */
const browser = (): Promise<Browser> => (shared ??= launchBrowser());

/** `more` are switches of the browser; the last of a kind holds. `without` are usual ones to leave out. */
export const launchBrowser = (more: string[] = [], without: string[] = []): Promise<Browser> =>
  chromium.launch({
    executablePath: chromiumPath(),
    args: [...FAKE_MEDIA, ...more],
    ignoreDefaultArgs: without,
  });

export async function closeBrowser(): Promise<void> {
  const open = await shared;
  shared = undefined;
  await open?.close();
}

export interface PersonOptions {
  /** Faults that this test causes on purpose; they are not collected. */
  allow?: RegExp;
  width?: number;
  height?: number;
  pixelRatio?: number;
  /** The browser's language, as "zh-CN". */
  locale?: string;
  hasTouch?: boolean;
  browser?: Browser;
}

/** Somebody at a browser profile of his own. */
export class Person {
  /** Errors in his page, requests that failed and answers of 400 and above, as text. */
  readonly faults: string[] = [];

  constructor(
    readonly context: BrowserContext,
    readonly page: Page,
    private readonly allow?: RegExp,
  ) {
    page.on('pageerror', (error) => this.report(`error: ${error.stack ?? error.message}`));
    page.on('crash', () => this.report('the page crashed'));
    page.on('requestfailed', (request) => {
      const reason = request.failure()?.errorText ?? '';
      // The page went elsewhere while it was loading.
      if (reason !== 'net::ERR_ABORTED') this.report(`${request.method()} ${request.url()}: ${reason}`);
    });
    page.on('response', (response) => {
      if (response.status() >= 400) this.report(`${response.status()} for ${response.url()}`);
    });
  }

  /** Every connection that his page has made, closed ones too, with what flows on it. */
  connections(): Promise<ConnectionState[]> {
    return this.page.evaluate(readConnections);
  }

  /** Every track that his page got from camera, microphone or screen, in that order. */
  tracks(): Promise<TrackState[]> {
    return this.page.evaluate(readTracks);
  }

  /** Pictures that were decoded so far, one number for each received video. */
  async framesDecoded(): Promise<number[]> {
    const streams = (await this.connections()).flatMap(({ state, streams }) =>
      state === 'closed' ? [] : streams,
    );
    return streams.flatMap(({ direction, kind, frames }) =>
      direction === 'in' && kind === 'video' ? [frames] : [],
    );
  }

  close(): Promise<void> {
    return this.context.close();
  }

  private report(fault: string): void {
    if (!this.allow?.test(fault)) this.faults.push(fault);
  }
}

/** Opens a page for a new person. Camera, microphone and screen are granted. */
export async function openPerson(url: string, options: PersonOptions = {}): Promise<Person> {
  const { allow, width = 1280, height = 720, pixelRatio = 1, locale, hasTouch = false } = options;
  const context = await (options.browser ?? (await browser())).newContext({
    viewport: { width, height },
    deviceScaleFactor: pixelRatio,
    hasTouch,
    ...(locale ? { locale } : {}),
  });
  await context.addInitScript(keepMedia);
  const person = new Person(context, await context.newPage(), allow);
  await person.page.goto(url);
  return person;
}
