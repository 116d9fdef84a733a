import type { SvcConfig, VideoCodec } from '../../../foundation';
import { isSectionOf, sectionsOf, textOf } from './lines';

interface Stream {
  cname: string;
  msid: string;
  primary: number;
  retransmission: number;
  /** Where the lines that name the stream's ssrcs begin. */
  at: number;
}

/** The one stream of a section as the browser offers it; none when something is missing. */
function streamOf(section: string[]): Stream | undefined {
  // A later offer already names the layers; they are all written anew.
  const at = section.findIndex((line) => line.startsWith('a=ssrc-group:'));
  const pair = section.find((line) => line.startsWith('a=ssrc-group:FID'));
  const [, primary, retransmission] = pair?.split(' ').map(Number) ?? [];
  const cname = section.find((line) => line.includes('cname:'))?.split('cname:')[1];
  const msid = section
    .slice(0, at)
    .find((line) => line.startsWith('a=msid:'))
    ?.split(':')[1];
  if (!primary || !retransmission || !cname || !msid) return undefined;
  return { cname, msid, primary, retransmission, at };
}

const namesOf = (ssrc: number, { cname, msid }: Stream): string[] => [
  `a=ssrc:${ssrc} cname:${cname}`,
  `a=ssrc:${ssrc} msid:${msid}`,
];

function withLayers(section: string[], stream: Stream, count: number): string[] {
  const primaries = Array.from({ length: count }, (_, layer) => stream.primary + layer);
  const retransmissions = primaries.map((_, layer) => stream.retransmission + layer);
  return [
    ...section.slice(0, stream.at),
    `a=ssrc-group:SIM ${primaries.join(' ')}`,
    ...primaries.map((ssrc, layer) => `a=ssrc-group:FID ${ssrc} ${retransmissions[layer]}`),
    ...[...primaries, ...retransmissions].flatMap((ssrc) => namesOf(ssrc, stream)),
  ];
}

/** Declares the spatial layers of layered video, one ssrc each. */
export function addSimulcastSsrcGroups(sdp: string, codec: VideoCodec, mode: SvcConfig): string {
  if (codec !== 'vp9' && codec !== 'av1') return sdp;
  const [session, ...media] = sectionsOf(sdp);
  const audio = media.find(isSectionOf('audio'));
  const video = media.find(isSectionOf('video'));
  const stream = video && streamOf(video);
  if (!stream) return sdp;
  const sections = media.flatMap((section) => {
    if (section === video) return withLayers(section, stream, mode.numSpatialLayers);
    return section === audio ? section : [];
  });
  return textOf([...session, ...sections]);
}
