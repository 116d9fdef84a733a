import type { ResourceLoader } from '../document';
import type { XMLNode } from '../xml';

export type MediaType = 'audio' | 'video';

/** What all who see a sound or a film agree on. */
export interface MediaState {
  playing: boolean;
  /** Seconds from the start of the file. */
  currentTime: number;
}

export interface MediaRef {
  mediaType: MediaType;
  /** None when the file wasn't in the deck. */
  resURL?: string;
  /** Seconds that are trimmed off the start, and off the end. */
  startTime?: number;
  endTime?: number;
}

/** The sound or film of a picture; nothing for a plain picture. */
export function parseMediaRef(
  picture: XMLNode,
  resourceType: string,
  resourceLoader: ResourceLoader,
): MediaRef | undefined {
  const properties = picture.childElementOptional('p:nvPicPr', 'p:nvPr');
  const file = properties?.elements.find(({ name }) => /^a:(video|audio|wavAudio)File$/.test(name));
  if (!properties || !file) return undefined;
  const newer = (properties.childElementOptional('p:extLst')?.elements ?? [])
    .map((extension) => extension.childElementOptional('p14:media'))
    .find(Boolean);
  const resURL = [file, newer]
    .flatMap((node) => ['r:link', 'r:embed'].map((name) => node?.attr.getStringOptional(name)))
    .map((id) => id && resourceLoader.loadURL(resourceType, id))
    .find(Boolean);
  const [startTime, endTime] = ['st', 'end'].map(
    (name) => (newer?.childElementOptional('p14:trim')?.attr.getNumber(name, 0) ?? 0) / 1000 || undefined,
  );
  return { mediaType: file.name === 'a:videoFile' ? 'video' : 'audio', resURL, startTime, endTime };
}
