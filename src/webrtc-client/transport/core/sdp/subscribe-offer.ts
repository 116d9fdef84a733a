import { isFirefox } from '../../../foundation';
import { addOpusStereo } from './opus';

/** Firefox marks this header extension as received only, and then the gateway doesn't send it. */
const PLAYOUT_DELAY = /\/recvonly( \S*rtp-hdrext\/playout-delay)/;

export function fitSubscribeOffer(sdp: string): string {
  const offer = addOpusStereo(sdp);
  return isFirefox() ? offer.replace(PLAYOUT_DELAY, '$1') : offer;
}
