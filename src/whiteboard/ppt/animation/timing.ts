import { STPercentage100 } from '../style';
import type { XMLNode } from '../xml';
import { createCurve, type Curve } from './curve';

/** When a node of the timing tree runs, in the time of its parent. All in ms. */
export interface Timing {
  begin: number;
  /** Of one run, one way. */
  duration: number;
  /** Infinity for "until the next click" and "until the end of the slide". */
  repeats: number;
  autoReverse: boolean;
  /** Below 0 it runs backwards. */
  speed: number;
  curve: Curve;
  /** Whether its last state stays when it has ended. */
  holds: boolean;
}

/** Repeat counts are written in thousandths. */
const ONE_REPEAT = 1000;

/** A number, or a percentage as the strict format writes it ("50%"), as a share. */
export function shareOf(text: string | undefined, otherwise = 0): number {
  const share = parseFloat(text ?? '') / (text?.endsWith('%') ? 100 : STPercentage100);
  return Number.isFinite(share) ? share : otherwise;
}

/** Nothing for "indefinite" and for an absent attribute. */
export function numberOf(node: XMLNode | undefined, name: string): number | undefined {
  const number = parseFloat(node?.attr.getStringOptional(name) ?? '');
  return Number.isFinite(number) ? number : undefined;
}

export const conditionsOf = (cTn: XMLNode | undefined, list: 'p:stCondLst' | 'p:endCondLst') =>
  cTn?.childElementOptional(list)?.elementsWithName('p:cond') ?? [];

export const delayOf = (cTn: XMLNode | undefined) =>
  conditionsOf(cTn, 'p:stCondLst')
    .map((condition) => numberOf(condition, 'delay'))
    .find((delay) => delay !== undefined) ?? 0;

/** `content` is how long the children of a container take; a behaviour has none. */
export function readTiming(cTn: XMLNode, content?: number): Timing {
  const text = (name: string) => cTn.attr.getStringOptional(name);
  const own = numberOf(cTn, 'dur');
  const duration = Math.max(0, own ?? content ?? 0);
  const autoReverse = cTn.attr.getBoolean('autoRev', false);
  const fill = text('fill') ?? (content === undefined && own !== undefined ? 'remove' : 'hold');
  return {
    begin: delayOf(cTn),
    duration,
    repeats: duration > 0 ? repeatsOf(cTn, autoReverse ? 2 * duration : duration) : 1,
    autoReverse,
    speed: shareOf(text('spd')) || 1,
    curve: createCurve(shareOf(text('accel')), shareOf(text('decel')), text('tmFilter')),
    holds: fill !== 'remove',
  };
}

function repeatsOf(cTn: XMLNode, round: number): number {
  const endless = (name: string) => cTn.attr.getStringOptional(name) === 'indefinite';
  if (endless('repeatCount') || endless('repeatDur')) return Infinity;
  const count = (numberOf(cTn, 'repeatCount') ?? 0) / ONE_REPEAT;
  return Math.max(0, count || (numberOf(cTn, 'repeatDur') ?? 0) / round) || 1;
}

/** Takes no time, and stays. */
export const instantAt = (begin: number): Timing => ({
  begin,
  duration: 0,
  repeats: 1,
  autoReverse: false,
  speed: 1,
  curve: createCurve(),
  holds: true,
});

const roundOf = ({ duration, autoReverse, speed }: Timing) =>
  (duration * (autoReverse ? 2 : 1)) / Math.abs(speed);

export const endOf = (timing: Timing) => timing.begin + roundOf(timing) * timing.repeats;

/** How far the node is, 0 to 1, at a time of its parent; nothing while it has no effect. */
function progressOf(timing: Timing, time: number): number | undefined {
  if (time < timing.begin) return undefined;
  const ended = time >= endOf(timing);
  if (ended && !timing.holds) return undefined;
  const ofRound = ended ? timing.repeats % 1 || 1 : ((time - timing.begin) / roundOf(timing)) % 1;
  const share = timing.autoReverse ? 1 - Math.abs(1 - 2 * ofRound) : ofRound;
  return timing.curve(timing.speed < 0 ? 1 - share : share);
}

/** The progress of a behaviour inside its containers (the outermost first) at a time of its step. */
export function progressWithin(chain: readonly Timing[], stepTime: number): number | undefined {
  let time = stepTime;
  let progress: number | undefined;
  for (const timing of chain) {
    progress = progressOf(timing, time);
    if (progress === undefined) break;
    // Without an end a container only passes the time on.
    time = timing.duration === Infinity ? time - timing.begin : progress * timing.duration;
  }
  return progress;
}
