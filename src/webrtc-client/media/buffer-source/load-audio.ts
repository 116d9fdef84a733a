import { ErrorCode, errorText, OrvanaRTCError } from '../../foundation';

/** An address, a file, or sound that is decoded already. */
export type AudioFileSource = string | Blob | AudioBuffer;

/** By address, for as long as the page lives: only what the application has asked to keep. */
const kept = new Map<string, AudioBuffer>();

async function orFail<T>(code: ErrorCode, step: () => Promise<T>): Promise<T> {
  try {
    return await step();
  } catch (error) {
    throw new OrvanaRTCError(code, errorText(error)).print();
  }
}

async function download(url: string): Promise<ArrayBuffer> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`status ${response.status}`);
  return response.arrayBuffer();
}

export async function loadAudio(
  context: AudioContext,
  source: AudioFileSource,
  cacheOnlineFile = false,
): Promise<AudioBuffer> {
  if (source instanceof AudioBuffer) return source;
  const decode = (bytes: ArrayBuffer) =>
    orFail(ErrorCode.DECODE_AUDIO_FILE_FAILED, () => context.decodeAudioData(bytes));
  if (typeof source !== 'string')
    return decode(await orFail(ErrorCode.READ_LOCAL_AUDIO_FILE_ERROR, () => source.arrayBuffer()));
  const known = cacheOnlineFile && kept.get(source);
  if (known) return known;
  const sound = await decode(await orFail(ErrorCode.FETCH_AUDIO_FILE_FAILED, () => download(source)));
  if (cacheOnlineFile) kept.set(source, sound);
  return sound;
}
