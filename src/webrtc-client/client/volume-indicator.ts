/*
 * Emits the loudness of the users in a client's channel at a steady pace. `enableVolumeIndicator`
 * starts one timer for a client and keeps its handle there, which also marks the indicator as
 * running. On each tick `measure` reads the remote streams and the own published audio.
 */
import { ClientEvent, logger, SdkParameters, type Uid } from '../foundation';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { reported } from './reported';

/** Ms, when the parameters say nothing. */
const DEFAULT_INTERVAL = 2000;
const FULL_LEVEL = 100;

interface Volume {
  level: number;
  uid: Uid;
}

type Audible = { _source: { getAudioAvgLevel(): number } };
/**
 * A stream without an audio track counts as 0 and stays in the list; an average of 0.25 becomes
 * 25.
 */
const levelOf = (track?: Audible): number => (track ? track._source.getAudioAvgLevel() * FULL_LEVEL : 0);

const byLevel = (one: Volume, other: Volume): number => one.level - other.level;

function measure({ _remoteStream, _highStream }: OrvanaRTCClient): Volume[] {
  const volumes = [..._remoteStream.values()].map((stream) => ({
    level: levelOf(stream.user.audioTrack),
    uid: stream.getUserId(),
  }));
  if (_highStream?.audioTrack)
    volumes.push({ level: levelOf(_highStream.audioTrack), uid: _highStream.getUserId() });
  return volumes.sort(byLevel);
}

export const enableVolumeIndicator = (client: OrvanaRTCClient): void =>
  reported(client, 'ENABLE_AUDIO_VOLUME_INDICATOR', undefined, () => {
    if (client._audioVolumeIndicationInterval)
      return logger.warning('you have already enabled audio volume indicator!');
    client._audioVolumeIndicationInterval = setInterval(
      () => client.emit(ClientEvent.VOLUME_INDICATOR, measure(client)),
      SdkParameters.AUDIO_VOLUME_INDICATION_INTERVAL || DEFAULT_INTERVAL,
    );
    // Clearing the handle too lets the indicator be enabled again after a reset.
    client._undoOnReset.push(() => {
      clearInterval(client._audioVolumeIndicationInterval);
      client._audioVolumeIndicationInterval = undefined;
    });
  });
