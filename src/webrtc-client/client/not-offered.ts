import { ErrorCode, OrvanaRTCError } from '../foundation';
import type { ApiName } from '../foundation/reporting/api-names';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { reported } from './reported';

/** Operations that the client has no means for so far. Each says so to its caller. */
const notSupported = (what: string): never => {
  throw new OrvanaRTCError(ErrorCode.NOT_SUPPORTED, `there is no ${what}`);
};

const refuse = (client: OrvanaRTCClient | null, name: keyof typeof ApiName, what: string): Promise<never> =>
  reported(client, name, undefined, async () => notSupported(what));

export const createBufferSourceAudioTrack = () =>
  refuse(null, 'CREATE_BUFFER_AUDIO_TRACK', 'track of an audio file');
export const processExternalMediaAEC = () => notSupported("echo cancellation but the browser's");
