import { TagOrExpr, type XMLNode } from '../xml';
import { attributeOf, readChange, showsOrHides, stylesText, type BehaviourContext } from './behaviours';
import type { Change } from './pose';
import type { Cue, MediaCommand, Step, Track } from './sequence';
import { backgroundKey, type Target, type Targets } from './targets';
import {
  conditionsOf,
  delayOf,
  endOf,
  instantAt,
  numberOf,
  readTiming,
  shareOf,
  type Timing,
} from './timing';

/** Words or letters. A longer text moves in one piece: no machine draws thousands of them in a frame. */
const MOST_PIECES = 600;

export interface EffectContext extends BehaviourContext {
  targets: Targets;
}

/** One line of the slide program's list of animations. Times count from the start of its step. */
export interface Effect extends Step {
  kind: 'entrance' | 'exit' | 'other';
  target?: Target;
  /** What waits for the next click, such as the dimming of a paragraph that has been read. */
  afterwards: Track[];
}

const show: Change = ({ values }) => (values.visible = true);
const hide: Change = ({ values }) => (values.visible = false);

/** An exit may hold its last frame. A shape that shows keeps what it has: two entrances may run at once. */
const forgetExit: Change = (pose) => {
  if (pose.values.visible !== false) return;
  pose.fade = 1;
  delete pose.values.clip;
};

export const childrenOf = (cTn: XMLNode | undefined) =>
  cTn?.childElementOptional('p:childTnLst')?.elements ?? [];

/** `cTn` is the effect's own node; `start` is when the group around it begins. */
export function readEffect(cTn: XMLNode, start: number, context: EffectContext): Effect {
  const behaviours = behavioursOf(childrenOf(cTn), context);
  const content = Math.max(0, ...behaviours.map(({ timing }) => endOf(timing)));
  const timing = readTiming(cTn, content);
  timing.begin += start;
  const kind = kindOf(cTn, behaviours);
  const target = behaviours[0]?.target;
  const tracks =
    iteratedTracks(cTn, timing, kind, behaviours, context) ?? wholeTracks(timing, kind, behaviours, context);
  if (kind === 'entrance' && target)
    tracks.unshift(...target.keys.map((key) => track(key, [instantAt(timing.begin)], forgetExit)));
  const end = tracks.reduce((latest, { until }) => Math.max(latest, until), timing.begin);
  const effect: Effect = { kind, target, tracks, cues: [], afterwards: [] };
  if (conditionsOf(cTn, 'p:endCondLst').some((end) => end.attr.getOptional('evt') === 'onNext'))
    endAtNextClick(effect);
  for (const behaviour of behaviours) addCommand(effect, behaviour.node, timing.begin);
  for (const node of cTn.childElementOptional('p:subTnLst')?.elements ?? [])
    addSideEffect(effect, node, [timing.begin, end], context);
  return effect;
}

/** An entrance that repeats until the next click leaves its shape on the slide all the same. */
function endAtNextClick({ kind, target, tracks, afterwards }: Effect): void {
  for (const track of tracks) track.endsAtNextStep = kind === 'other' || track.until === Infinity;
  if (tracks.some(({ endsAtNextStep }) => endsAtNextStep))
    afterwards.push(...comingOrGoing(kind, target, instantAt(0), false));
}

interface Behaviour {
  node: XMLNode;
  target: Target;
  attribute: string;
  timing: Timing;
  change?: Change;
}

const timeNodeOf = (node: XMLNode) =>
  node.childElementOptional(new TagOrExpr('p:cBhvr', 'p:cMediaNode'), 'p:cTn');

function behavioursOf(nodes: readonly XMLNode[], context: EffectContext): Behaviour[] {
  return nodes.flatMap((node) => {
    const [cTn, target] = [timeNodeOf(node), context.targets.of(node)];
    if (!cTn || !target) return [];
    const change = readChange(node, context);
    return { node, target, attribute: attributeOf(node), timing: readTiming(cTn), change };
  });
}

function kindOf(cTn: XMLNode, behaviours: Behaviour[]): Effect['kind'] {
  const preset = cTn.attr.getStringOptional('presetClass');
  if (preset) return preset === 'entr' ? 'entrance' : preset === 'exit' ? 'exit' : 'other';
  // Some programs name no class; then what the effect does tells.
  for (const { node } of behaviours) {
    const way =
      node.attr.getStringOptional('transition') ??
      node.childElementOptional('p:to', 'p:strVal')?.attr.getStringOptional('val');
    if (way === 'in' || way === 'visible') return 'entrance';
    if (way === 'out' || way === 'hidden') return 'exit';
  }
  return 'other';
}

function track(target: string, chain: Timing[], change: Change): Track {
  return { target, chain, change, from: chain[0]!.begin, until: endOf(chain[0]!) };
}

const keysOf = ({ target, attribute }: Behaviour, { targets }: EffectContext) =>
  stylesText(attribute) ? targets.textKeys(target, 'run') : target.keys;

function wholeTracks(
  timing: Timing,
  kind: Effect['kind'],
  behaviours: Behaviour[],
  context: EffectContext,
): Track[] {
  const tracks = behaviours.flatMap((behaviour) => {
    const { change } = behaviour;
    if (!change) return [];
    return keysOf(behaviour, context).map((key) => track(key, [timing, behaviour.timing], change));
  });
  // Whatever else an effect does or fails to do, its target comes or goes.
  if (behaviours.some(({ attribute, change }) => change && showsOrHides(attribute))) return tracks;
  return [...comingOrGoing(kind, behaviours[0]?.target, timing, tracks.length > 0), ...tracks];
}

function comingOrGoing(
  kind: Effect['kind'],
  target: Target | undefined,
  timing: Timing,
  moves: boolean,
): Track[] {
  if (kind === 'other' || !target) return [];
  const at = kind === 'exit' && moves ? endOf(timing) : timing.begin;
  return target.keys.map((key) => track(key, [instantAt(at)], kind === 'exit' ? hide : show));
}

/** "By word" and "by letter": each piece plays the whole effect, a little after the one before. */
function iteratedTracks(
  cTn: XMLNode,
  timing: Timing,
  kind: Effect['kind'],
  behaviours: Behaviour[],
  { targets }: EffectContext,
): Track[] | undefined {
  const iterate = cTn.childElementOptional('p:iterate');
  const type = iterate?.attr.getStringOptional('type');
  const target = behaviours[0]?.target;
  if (!iterate || !target || (type !== 'wd' && type !== 'lt')) return undefined;
  const keys = targets.textKeys(target, type === 'wd' ? 'word' : 'letter');
  if (keys.length === 0 || keys.length > MOST_PIECES) return undefined;
  if (iterate.attr.getBoolean('backwards', false)) keys.reverse();
  const gap = gapOf(iterate, timing);
  const length = gap * (keys.length - 1) + endOf({ ...timing, begin: 0 });
  // Pieces that have come or gone are at rest again: from then on their box is shown or hidden.
  const whole = { ...instantAt(timing.begin), duration: length, holds: kind === 'other' };
  const play = (key: string, index: number) => {
    const own = { ...timing, begin: gap * index };
    const tracks = behaviours.flatMap(({ timing: inner, change }) =>
      change ? track(key, [whole, own, inner], change) : [],
    );
    if (kind !== 'entrance') return tracks;
    const waiting = { ...instantAt(0), duration: own.begin, holds: false };
    return [...tracks, track(key, [whole, waiting], hide)];
  };
  const background = target.keys[0] === target.spId ? play(backgroundKey(target.spId), 0) : [];
  return [...comingOrGoing(kind, target, whole, true), ...background, ...keys.flatMap(play)];
}

function gapOf(iterate: XMLNode, { duration }: Timing): number {
  const share = shareOf(iterate.childElementOptional('p:tmPct')?.attr.getStringOptional('val'));
  const gap = numberOf(iterate.childElementOptional('p:tmAbs'), 'val') ?? share * duration;
  return Number.isFinite(gap) ? Math.max(0, gap) : 0;
}

const COMMANDS = new Map<string, MediaCommand['kind']>([
  ['playFrom', 'play'],
  ['play', 'play'],
  ['resume', 'play'],
  ['pause', 'pause'],
  ['togglePause', 'toggle'],
  ['stop', 'stop'],
]);

function addCommand(effect: Effect, node: XMLNode, start: number): void {
  const [name = '', argument] = node.attr.getString('cmd', '').split(/[()]/);
  const kind = COMMANDS.get(name);
  const spId = effect.target?.spId;
  if (!kind || !spId) return;
  const at = start + delayOf(timeNodeOf(node));
  const from = argument === undefined ? undefined : parseFloat(argument) || 0;
  effect.cues.push({ at, kind, spId, from } satisfies Cue);
  if (kind === 'play' || kind === 'stop')
    effect.tracks.push(track(spId, [instantAt(at)], ({ values }) => (values[kind] = 1)));
}

/** What hangs on an effect: its sound, and what becomes of the target after it. */
function addSideEffect(
  effect: Effect,
  node: XMLNode,
  [begin, end]: [number, number],
  context: EffectContext,
): void {
  const soundEffectId = node
    .childElementOptional('p:cMediaNode', 'p:tgtEl', 'p:sndTgt')
    ?.attr.getStringOptional('r:embed');
  if (soundEffectId) return addSound(effect, soundEffectId, begin, end);
  if (node.attr.getOptional('cmd') === 'onstopaudio') effect.cues.push({ at: begin, kind: 'silence' });
  const [behaviour] = behavioursOf([node], context);
  const change = behaviour?.change;
  if (!change) return;
  const waits = timeNodeOf(node)?.attr.getOptional('masterRel') === 'nextClick';
  const tracks = keysOf(behaviour, context).map((key) => track(key, [instantAt(waits ? 0 : end)], change));
  (waits ? effect.afterwards : effect.tracks).push(...tracks);
}

function addSound(effect: Effect, soundEffectId: string, begin: number, end: number): void {
  effect.cues.push({ at: begin, kind: 'sound', soundEffectId });
  if (!effect.target) return;
  const sounding: Change = ({ values }, progress) =>
    Object.assign(values, { soundEffectId, playingSoundEffecting: progress < 1 });
  effect.tracks.push(track(effect.target.spId, [{ ...instantAt(begin), duration: end - begin }], sounding));
}
