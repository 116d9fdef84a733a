import { hosts } from '../../wire/settings';

/** What page and worker agree on: the names of the caches, and under which address a file lies. */

export const CACHE_NAME = 'pennet';

/** Sound and films that were asked for without their package. */
export const MEDIA_CACHE_NAME = 'pennet-media';

/** What all decks need and no package holds. Without the preset shapes no slide can be drawn. */
export const SHARED_CACHE_NAME = 'pennet-shared';

export const sharedFiles = (): string[] =>
  ['xml/PresetShapeDefinitions.xml', 'icon/play.png', 'icon/pause.png'].map(
    (name) => new URL(`${hosts.conversionCdn}/publicFiles/${name}`).href,
  );

export const PROGRESS_CHANNEL = 'onFetchProgress';

/** A page that was loaded without the worker asks to be served from now on. */
export const CLAIM_MESSAGE = 'CLAIM_PAGES';

export interface ProgressMessage {
  /** Of the package. */
  url: string;
  /** From 0 to 100. */
  progress: number;
}

const CONVERT_TYPES = ['dynamicConvert', 'staticConvert'] as const;
export type ConvertType = (typeof CONVERT_TYPES)[number];

export const packageUrl = (taskUuid: string): string =>
  `${hosts.conversionCdn}/dynamicConvert/${encodeURIComponent(taskUuid)}.zip`;

/** A name may hold what means something else in an address. */
export const getLocation = (entryName: string, type: ConvertType): string =>
  `${hosts.conversionCdn}/${type}/${entryName.replace(/[%?#\\]/g, encodeURIComponent)}`;

/** Stored last: while it is missing, the cache holds single files of the task at most. */
export const completionMark = (taskUuid: string, type: ConvertType): string =>
  getLocation(`${taskUuid}/.complete`, type);

export const completionMarks = (taskUuid: string): string[] =>
  CONVERT_TYPES.map((type) => completionMark(taskUuid, type));

/** Takes an address of a converted file or a package apart. Null for any other address. */
export function convertedPath(url: string): { type: ConvertType; path: string } | null {
  for (const type of CONVERT_TYPES) {
    // As the browser writes it: without a default port, the name in lower case.
    const folder = new URL(getLocation('', type)).href;
    if (url.startsWith(folder)) return { type, path: url.slice(folder.length) };
  }
  return null;
}

/** Whether the address, with its ".." resolved, lies in the task's folder. */
export function isFileOf(taskUuid: string, url: string): boolean {
  const path = convertedPath(new URL(url).href)?.path;
  return taskUuid !== '' && path !== undefined && path.startsWith(`${taskUuid}/`);
}
