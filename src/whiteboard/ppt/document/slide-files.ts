/*
 * Fetches everything that one slide is built from in parallel, and gives the texts together with
 * the parsed resource list.
 */
import type { LogWriter } from '../../primitives';
import type { PartKind } from '../xml';
import { fetchText } from './fetch';
import type { ResourcePreLoader } from './preloader';

export type SlideFiles = Awaited<ReturnType<typeof fetchSlideFiles>>;

/** The six files of slide `n`, which counts from 1, in the package at `url`. */
export async function fetchSlideFiles(
  url: string,
  n: number,
  preloader: ResourcePreLoader,
  logger?: LogWriter,
) {
  const part = (kind: PartKind) => fetchText(`${url}/${kind}/${kind}${n}.xml`, logger);
  // A failure of any other file rejects the whole call; only `slideRef` may be missing, as its
  // error is logged and the slide still loads.
  const [slide, slideRef, layout, master, theme, resources] = await Promise.all([
    part('slide'),
    part('slideRef').catch((error: unknown) => {
      console.log('error ', error);
      return '';
    }),
    part('layout'),
    part('master'),
    part('theme'),
    preloader.fetchPageResource(url, n, logger),
  ]);
  return { slide, slideRef, layout, master, theme, resources };
}
