import type { Kind, Kinds } from '../kinds';

/** The one header extension that is taken; each other one would have to be rewritten for every receiver. */
const MID_EXTENSION = 'urn:ietf:params:rtp-hdrext:sdes:mid';

const linesOf = (sdp: string): string[] => sdp.split(/\r\n|\r|\n/).filter(Boolean);

/** The lines before the first "m=", then one list for each media section. */
function sectionsOf(sdp: string): [string[], ...string[][]] {
  const sections: [string[], ...string[][]] = [[]];
  for (const line of linesOf(sdp)) {
    if (line.startsWith('m=')) sections.push([]);
    sections.at(-1)!.push(line);
  }
  return sections;
}

/** A connection carries one sound and one picture, but browsers keep each section that was given up. */
const MAX_SECTIONS = 32;

const countSections = (offer: string): number => sectionsOf(offer).length - 1;

/** Each section is work, and lasts as long as the connection. */
export function checkSize(offer: string): void {
  if (countSections(offer) > MAX_SECTIONS) throw new Error('the offer has too many sections');
}

/** Beyond a sound and a picture: how many connections more would be as much work. */
export const surplusOf = (offer: string): number => Math.max(0, countSections(offer) / 2 - 1);

const kindOf = (section: string[]): Kind => (section[0]!.startsWith('m=audio') ? 'audio' : 'video');

const sends = (section: string[]): boolean =>
  section.some((line) => line === 'a=sendrecv' || line === 'a=sendonly');

/** Which kinds the other side sends now. */
export function sendingKinds(offer: string): Kinds {
  const kinds = { audio: false, video: false };
  const [, ...media] = sectionsOf(offer);
  for (const section of media) if (sends(section)) kinds[kindOf(section)] = true;
  return kinds;
}

/** Of several H.264 forms the one that every browser reads and writes. */
const isCommonH264 = (format: string): boolean =>
  format.includes('packetization-mode=1') && /profile-level-id=42e0/i.test(format);

function payloadType(section: string[], codec: string): string | undefined {
  const prefix = ` ${codec}/`.toLowerCase();
  const types = section
    .filter((line) => line.startsWith('a=rtpmap:') && line.toLowerCase().includes(prefix))
    .map((line) => line.slice('a=rtpmap:'.length).split(' ')[0]!);
  if (codec.toLowerCase() !== 'h264') return types[0];
  return types.find((type) =>
    section.some((line) => line.startsWith(`a=fmtp:${type} `) && isCommonH264(line)),
  );
}

function isKept(line: string, type: string, ssrc: string | undefined): boolean {
  const [, name, value = ''] = /^a=([\w-]+):?(.*)$/.exec(line) ?? [];
  switch (name) {
    case 'rtpmap':
    case 'fmtp':
      return value.startsWith(`${type} `);
    case 'rtcp-fb':
      return value.startsWith(`${type} `) && !value.endsWith('transport-cc');
    case 'extmap':
      return value.endsWith(MID_EXTENSION);
    case 'ssrc-group':
    // The page comes to this side, from whichever address. Some of them are names, which would be looked up.
    case 'candidate':
    case 'end-of-candidates':
      return false;
    case 'ssrc':
      return value.split(' ')[0] === ssrc;
    default:
      return true;
  }
}

function narrow(section: string[], videoCodec: string): string[] {
  const type = payloadType(section, kindOf(section) === 'audio' ? 'opus' : videoCodec);
  if (type === undefined) throw new Error(`the offer has no ${videoCodec}`);
  // Firefox names a stream also where it only receives. Known as a stream of the page, that number
  // would lead its requests for a key frame astray.
  const streams = section.includes('a=recvonly') ? [] : section;
  const ssrc = streams.find((line) => line.startsWith('a=ssrc:'))?.slice('a=ssrc:'.length);
  const [media, ...rest] = section;
  const head = media!.split(' ').slice(0, 3).join(' ');
  return [`${head} ${type}`, ...rest.filter((line) => isKept(line, type, ssrc?.split(' ')[0]))];
}

/**
 * Leaves one codec in each section, without retransmission streams and the feedback that belongs to
 * them. What remains is what the answer then holds, and one stream is one series of packets.
 */
export function narrowOffer(offer: string, videoCodec: string): string {
  const [head, ...media] = sectionsOf(offer);
  const lines = [...head, ...media.flatMap((section) => narrow(section, videoCodec))];
  return lines.join('\r\n') + '\r\n';
}

/** True when the video section offers this codec; an offer without video takes any. */
export function offersCodec(offer: string, codec: string): boolean {
  const [, ...media] = sectionsOf(offer);
  const video = media.find((section) => kindOf(section) === 'video');
  return !video || payloadType(video, codec) !== undefined;
}
