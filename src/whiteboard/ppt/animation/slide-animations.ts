/*
 * Turns a slide's timing tree into click sequences, and sorts their tracks by the target they
 * move. The clicks are read first, and in passing it is noted whether a target first comes or
 * first goes. The mergers are built from the finished sequences and those notes, so a target that
 * first comes can start hidden. Sounds and media commands stay with their step as cues, while
 * volume and looping are read separately from the media nodes beside the sequences.
 */
import { ensureColor, getColor, type Fill, type ThemeContext } from '../style';
import type { XMLNode } from '../xml';
import { childrenOf, readEffect, type Effect, type EffectContext } from './effect';
import { ShapeAnimeMerger } from './merger';
import type { PicturedText } from './pictured-text';
import type { Rest, SlideSize } from './pose';
import { mainSequenceEventSourceId, Sequence, type Step, type Track } from './sequence';
import { shapeOfKey, Targets, type Piece } from './targets';
import { conditionsOf, delayOf, numberOf, shareOf } from './timing';

/** What effects need to know of a shape. EMU. */
interface ShapeParams {
  /**
   * The top left corner and the size; `restOf` turns these into a centre and shares of the slide.
   */
  rectangle: { x: number; y: number; width: number; height: number };
  fillColor?: Fill;
  borderStyle?: { color?: Fill };
}

interface Options extends SlideSize {
  slideContext: ThemeContext;
  shapeParamsIndex: ReadonlyMap<number, ShapeParams>;
}

/** How the deck wants a sound or a film to be played. */
export interface MediaSettings {
  volume: number;
  loops: boolean;
}

/** All that a slide can do. It holds no state: any number of players can share it. */
export interface SlideAnimations {
  sequences: ReadonlyMap<string, Sequence>;
  sequenceAnimesCounts: Readonly<Record<string, number | undefined>>;
  /** By the key of their target. */
  mergers: ReadonlyMap<string, ShapeAnimeMerger>;
  /**
   * Keyed by the run's node itself, so a look-up needs the same parsed tree, not an equal one.
   */
  pieces: ReadonlyMap<XMLNode, Piece>;
  picturedTexts: ReadonlyMap<string, PicturedText>;
  mediaSettings: ReadonlyMap<string, MediaSettings>;
}

export function createSlideAnimations(slideXML: XMLNode, options: Options): SlideAnimations {
  const targets = new Targets(slideXML.childElementOptional('p:sld', 'p:cSld', 'p:spTree'));
  const nodes = childrenOf(timingOf(slideXML)?.childElementOptional('p:tnLst', 'p:par', 'p:cTn'));
  const reader = new SequenceReader({
    ...options,
    targets,
    colorOf: (element) => getColor(element, options.slideContext)?.toString(),
  });
  // Has to come before `mergersOf`, which takes from `firstMoves` what starts hidden.
  const sequences = reader.readAll(nodes.filter(({ name }) => name === 'p:seq'));
  return {
    sequences: new Map(sequences.map((sequence) => [sequence.key, sequence])),
    sequenceAnimesCounts: Object.fromEntries(sequences.map((one) => [one.key, one.sequencesCount])),
    mergers: mergersOf(sequences, reader.firstMoves, options),
    pieces: targets.pieces,
    picturedTexts: targets.picturedTexts,
    mediaSettings: new Map(nodes.flatMap(mediaSettingsOf)),
  };
}

/** A slide with newer kinds of effects has its timing twice: the second is for programs like ours. */
function timingOf(slideXML: XMLNode): XMLNode | undefined {
  const slide = slideXML.childElementOptional('p:sld');
  const fallbacks = (slide?.elementsWithName('mc:AlternateContent') ?? []).map((content) =>
    content.childElementOptional('mc:Fallback', 'p:timing'),
  );
  // The slide's own timing wins. `find(Boolean)` passes over alternate content that holds no
  // timing, such as one around a transition.
  return slide?.childElementOptional('p:timing') ?? fallbacks.find(Boolean);
}

const timeNodesIn = (cTn: XMLNode) =>
  childrenOf(cTn).flatMap((child) => child.childElementOptional('p:cTn') ?? []);

/** A sequence holds clicks; a click holds groups that follow each other; a group holds effects that run together. */
class SequenceReader {
  /** For each target, whether it first comes or first goes. */
  readonly firstMoves = new Map<string, Effect['kind']>();

  constructor(private readonly context: EffectContext) {}

  readAll(nodes: XMLNode[]): Sequence[] {
    // The main sequence is entered first, so its effects are noted before those of triggers,
    // wherever it stands in the XML. Sequences with the same key are joined: two for shape 5, with
    // 2 and 1 clicks, become one of 3 steps.
    const clicks = new Map<string, XMLNode[]>([[mainSequenceEventSourceId, []]]);
    for (const cTn of nodes.flatMap((node) => node.childElementOptional('p:cTn') ?? [])) {
      const key = eventSourceOf(cTn);
      if (key) clicks.set(key, [...(clicks.get(key) ?? []), ...timeNodesIn(cTn)]);
    }
    return [...clicks].filter(([, list]) => list.length > 0).map((entry) => this.read(...entry));
  }

  private read(key: string, clicks: XMLNode[]): Sequence {
    // Tracks that an effect leaves for afterwards open the next step of the same sequence. Those
    // of the last step have no step to go to and are dropped.
    let waiting: Track[] = [];
    const steps = clicks.map((click): Step => {
      const effects = this.effectsOf(click);
      const tracks = [...waiting, ...effects.flatMap((effect) => effect.tracks)];
      waiting = effects.flatMap((effect) => effect.afterwards);
      // The player fires cues from the head of the list and stops at the first that isn't due.
      // Unsorted, a cue at 0 behind one at 500 would come half a second late.
      return { tracks, cues: effects.flatMap(({ cues }) => cues).sort((a, b) => a.at - b.at) };
    });
    return new Sequence(key, steps, key === mainSequenceEventSourceId && startsAlone(clicks[0]));
  }

  private effectsOf(click: XMLNode): Effect[] {
    // An "indefinite" delay counts as 0, so a click that waits for the user, with a group at 500,
    // gives its effects a base of 500 ms from the click.
    const effects = timeNodesIn(click).flatMap((group) =>
      timeNodesIn(group).map((cTn) => readEffect(cTn, delayOf(click) + delayOf(group), this.context)),
    );
    // The filter also records first moves, so it must run once per effect and in the order of the
    // deck.
    return effects.filter((effect) => this.note(effect));
  }

  /** Whether the effect is played: a chart that is built series by series comes once, with the first. */
  private note({ kind, target }: Effect): boolean {
    if (kind === 'other' || !target) return true;
    if (target.isPartOfPicture && this.firstMoves.get(target.spId) === kind) return false;
    // The first move stays: a shape that goes and later comes back starts out visible.
    for (const key of target.keys) if (!this.firstMoves.has(key)) this.firstMoves.set(key, kind);
    return true;
  }
}

function eventSourceOf(cTn: XMLNode): string | undefined {
  if (cTn.attr.getOptional('nodeType') !== 'interactiveSeq') return mainSequenceEventSourceId;
  const click = conditionsOf(cTn, 'p:stCondLst').find(
    (condition) => condition.attr.getOptional('evt') === 'onClick',
  );
  // Without a shape to click there is no key, and `readAll` skips the sequence.
  return numberOf(click?.childElementOptional('p:tgtEl', 'p:spTgt'), 'spid')?.toString();
}

/**
 * A delay of "0" starts alone; "indefinite" has no number and waits for a click.
 */
const startsAlone = (click: XMLNode | undefined) =>
  conditionsOf(click, 'p:stCondLst').some((condition) => numberOf(condition, 'delay') !== undefined);

function mergersOf(
  sequences: Sequence[],
  firstMoves: SequenceReader['firstMoves'],
  options: Options,
): Map<string, ShapeAnimeMerger> {
  const mergers = new Map<string, ShapeAnimeMerger>();
  const mergerOf = (key: string) => {
    const hidden = firstMoves.get(key) === 'entrance';
    const merger = mergers.get(key) ?? new ShapeAnimeMerger(restOf(key, options), options, hidden);
    mergers.set(key, merger);
    return merger;
  };
  // Steps count from 1 here, because the player compares them with the number of steps played,
  // where 0 is none.
  for (const { key, steps } of sequences)
    for (const [index, { tracks }] of steps.entries())
      for (const track of tracks)
        mergerOf(track.target).tracks.push({ ...track, sequence: key, step: index + 1 });
  return mergers;
}

/** Paragraphs and words reckon with the box of their shape: what takes that off the slide takes them off too. */
function restOf(key: string, { shapeParamsIndex, slideWidth, slideHeight }: Options): Rest {
  // Key "5/2" is looked up as shape 5. A shape that isn't in the index takes the whole slide as
  // its box: centre 0.5, 0.5 and size 1, 1.
  const shape = shapeParamsIndex.get(Number(shapeOfKey(key)));
  const { x = 0, y = 0, width = slideWidth, height = slideHeight } = shape?.rectangle ?? {};
  const colorOf = (fill?: Fill) => (fill ? ensureColor(fill) : undefined);
  return {
    x: (x + width / 2) / slideWidth,
    y: (y + height / 2) / slideHeight,
    w: width / slideWidth,
    h: height / slideHeight,
    fillcolor: colorOf(shape?.fillColor),
    strokecolor: colorOf(shape?.borderStyle?.color),
  };
}

function mediaSettingsOf(node: XMLNode): [string, MediaSettings][] {
  const media = node.childElementOptional('p:cMediaNode');
  const spId = media?.childElementOptional('p:tgtEl', 'p:spTgt')?.attr.getStringOptional('spid');
  if (!media || !spId) return [];
  // Mute wins over any volume. A volume of "50%" gives 0.5, and a missing or unreadable one gives
  // 1.
  const volume = media.attr.getBoolean('mute', false) ? 0 : shareOf(media.attr.getStringOptional('vol'), 1);
  const loops = media.childElementOptional('p:cTn')?.attr.getOptional('repeatCount') === 'indefinite';
  return [[spId, { volume, loops }]];
}
