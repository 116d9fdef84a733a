import type { XMLNode } from '../xml';
import { between, mix } from './curve';
import { parseFormula, type Formula } from './formula';
import type { Change, Pose } from './pose';
import { shareOf } from './timing';

type NumberProperty = 'x' | 'y' | 'w' | 'h' | 'rotation' | 'skew' | 'opacity' | 'growX' | 'growY';

/** The attributes of a deck that hold a number. */
export const NUMBER_PROPERTIES = new Map<string, NumberProperty>([
  ['ppt_x', 'x'],
  ['ppt_y', 'y'],
  ['ppt_w', 'w'],
  ['ppt_h', 'h'],
  ['r', 'rotation'],
  ['ppt_r', 'rotation'],
  ['style.rotation', 'rotation'],
  ['xshear', 'skew'],
  ['style.opacity', 'opacity'],
  ['scalex', 'growX'],
  ['scaley', 'growY'],
]);

interface KeyFrame {
  at: number;
  value: Formula;
  /** Turns the value on its way to the next frame (`$`) into the one that is shown. */
  formula?: Formula;
}

/** The text of a `p:to` or `p:val`, whichever kind of value it holds. */
export const textOfValue = (holder: XMLNode | undefined) =>
  holder?.elements[0]?.attr.getStringOptional('val');

/** "#ppt_x" is where the slide has the shape; "ppt_x" is where the effects so far have put it. */
export function variablesOf(pose: Pose, dollar = 0) {
  return (name: string): number => {
    if (name === '$') return dollar;
    const property = NUMBER_PROPERTIES.get(name.replace('#', ''));
    if (!property) return NaN;
    const source: Partial<Record<NumberProperty, number>> = name[0] === '#' ? pose.rest : pose;
    return source[property] ?? 0;
  };
}

/** A `p:anim` on a number: by key frames, or by its `from`, `to` and `by`. */
export function numberChange(anim: XMLNode, property: NumberProperty): Change | undefined {
  const frames = listedFrames(anim) ?? impliedFrames(anim, property);
  if (!frames) return undefined;
  const jumps = anim.attr.getStringOptional('calcmode') === 'discrete';
  const adds =
    anim.childElementOptional('p:cBhvr')?.attr.getStringOptional('additive') === 'sum' &&
    (anim.attr.has('from') || anim.hasChildElementWithName('p:tavLst'));
  return (pose, progress) => {
    const [from, to, share] = between(frames, progress);
    const variables = variablesOf(pose);
    const plain = mix(from.value(variables), to.value(variables), jumps ? 0 : share);
    const value = from.formula?.(variablesOf(pose, plain)) ?? plain;
    if (Number.isFinite(value)) pose[property] = adds ? pose[property] + value : value;
  };
}

/** The `p:tav` of a behaviour with their times; those without one are spread evenly. */
export function timedValues(anim: XMLNode): { at: number; tav: XMLNode; value?: XMLNode }[] {
  const list = anim.childElementOptional('p:tavLst')?.elementsWithName('p:tav') ?? [];
  return list.map((tav, index) => ({
    at: shareOf(tav.attr.getStringOptional('tm'), index / Math.max(1, list.length - 1)),
    tav,
    value: tav.childElementOptional('p:val'),
  }));
}

function listedFrames(anim: XMLNode): KeyFrame[] | undefined {
  const frames: KeyFrame[] = [];
  for (const { at, tav, value: holder } of timedValues(anim)) {
    const value = parseFormula(textOfValue(holder));
    // The last frame names no formula, and still its value is one for the formula before it.
    const formula = parseFormula(tav.attr.getStringOptional('fmla')) ?? frames.at(-1)?.formula;
    if (value) frames.push({ at, value, formula });
  }
  return frames.length > 0 ? frames : undefined;
}

function impliedFrames(anim: XMLNode, property: NumberProperty): KeyFrame[] | undefined {
  const [from, to, by] = ['from', 'to', 'by'].map((name) => parseFormula(anim.attr.getStringOptional(name)));
  const [name] = [...NUMBER_PROPERTIES].find(([, known]) => known === property)!;
  const start: Formula = from ?? ((variable) => variable(name));
  const end: Formula | undefined = to ?? (by && ((variable) => start(variable) + by(variable)));
  if (!end) return undefined;
  return [
    { at: 0, value: start },
    { at: 1, value: end },
  ];
}
