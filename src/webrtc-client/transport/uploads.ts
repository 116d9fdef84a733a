import { randomId } from '../foundation';

/** Part of every record that is uploaded. Its values are texts, flags only where the gateway wants them. */
export type UploadRecord = Record<string, string | boolean>;

const ID_LENGTH = 10;

const isPresent = (entry: [string, unknown]): entry is [string, string | number | boolean] =>
  entry[1] !== undefined;

/** Numbers become texts, and what has no value is left out. */
export const uploadRecord = (fields: Record<string, string | number | boolean | undefined>): UploadRecord =>
  Object.fromEntries(
    Object.entries(fields)
      .filter(isPresent)
      .map(([name, value]) => [name, typeof value === 'number' ? String(value) : value]),
  );

export const ssrcFields = (timestamp: number, mediaType: 'audio' | 'video', ssrc: number) => ({
  id: randomId(ID_LENGTH),
  timestamp: new Date(timestamp).toISOString(),
  mediaType,
  type: 'ssrc',
  ssrc,
});

export const percent = (level: number): number => Math.round(100 * level);

/** "1" for a track that carries no media at the moment. */
export const disabledFlag = (track: {
  _originMediaStreamTrack?: MediaStreamTrack;
  _mediaStreamTrack: MediaStreamTrack;
}): string =>
  track._originMediaStreamTrack?.enabled === false || !track._mediaStreamTrack.enabled ? '1' : '0';
