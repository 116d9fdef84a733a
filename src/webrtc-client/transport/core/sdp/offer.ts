import {
  type AudioEncoderConfiguration,
  logger,
  SdkParameters,
  type SvcConfig,
  type VideoCodec,
} from '../../../foundation';
import { getSupportedCodecsFromSdp, removeVideoCodecs } from './codecs';
import { addSimulcastSsrcGroups } from './layers';
import { setOpusFmtp } from './opus';

const NEW_CODECS: VideoCodec[] = ['vp9', 'av1'];

export interface OfferedMedia {
  codec: VideoCodec;
  audio?: AudioEncoderConfiguration;
  /** The published video track, for its layers. */
  video?: { _scalabiltyMode?: SvcConfig };
}

/** Leaves out the newer codecs that the client didn't choose, if it is set so. */
export function chooseCodecs(offer: string, { codec, video }: OfferedMedia): string {
  const isUnwanted = (name: VideoCodec) => name !== codec;
  const chosen = SdkParameters.REMOVE_NEW_CODECS
    ? removeVideoCodecs(offer, NEW_CODECS.filter(isUnwanted))
    : offer;
  const supported: string[] = getSupportedCodecsFromSdp(chosen).video;
  if (video && !supported.includes(codec.toUpperCase()))
    logger.warning(`current codec is not supported, support list: ${supported.join(',')}`);
  return chosen;
}

/** Codecs that send layers after a first and after a later offer, and how the log tells of them. */
const FIRST = { layered: ['vp9', 'av1'], text: 'spatial layers: ' };
const LATER = { layered: ['vp9'], text: 'renegoation spatial layers: ' };

const fitWith =
  ({ layered, text }: typeof FIRST) =>
  (sdp: string, { codec, audio, video }: OfferedMedia): string => {
    const offer = audio ? setOpusFmtp(sdp, audio) : sdp;
    if (!video?._scalabiltyMode) return offer;
    const hasLayers = layered.includes(codec);
    if (!hasLayers) video._scalabiltyMode = { numSpatialLayers: 1, numTemporalLayers: 1 };
    logger.debug(text + video._scalabiltyMode.numSpatialLayers);
    return hasLayers ? addSimulcastSsrcGroups(offer, codec, video._scalabiltyMode) : offer;
  };

/** An offer with the encoder settings of what is sent. */
export const fitFirstOffer = fitWith(FIRST);
export const fitLaterOffer = fitWith(LATER);
