/*
 * Turns one behaviour element of a slide's timing XML into a `Change`, a function that writes to a
 * pose for a given progress. `readChange` picks the reader by element name, and the tables map
 * attribute names to fields of the pose. The XML is read once, up front; the returned function
 * only calculates. A start that the file doesn't give is taken from the pose at the moment of the
 * call, so the order in which changes run on one pose matters.
 */
import { Degree } from '../style';
import type { XMLNode } from '../xml';
import { between, mix } from './curve';
import { clipOfFilter } from './filters';
import { parseFormula } from './formula';
import { NUMBER_PROPERTIES, numberChange, textOfValue, timedValues, variablesOf } from './key-frames';
import { parseMotionPath } from './motion-path';
import type { Change, Pose, SlideSize } from './pose';
import { numberOf, shareOf } from './timing';

export interface BehaviourContext extends SlideSize {
  /** The CSS colour of a DrawingML colour element. */
  colorOf(element: XMLNode | undefined): string | undefined;
}

type ColorKey = 'fillcolor' | 'strokecolor' | 'textcolor';

/**
 * Several names lead to one field. Those that lead to `textcolor` also count as text styling in
 * `stylesText`, so they go to the runs of a text and not to its box.
 */
const COLORS = new Map<string, ColorKey>([
  ['fillcolor', 'fillcolor'],
  ['fill.color', 'fillcolor'],
  ['stroke.color', 'strokecolor'],
  ['style.color', 'textcolor'],
  // "Dim after the effect".
  ['ppt_c', 'textcolor'],
]);

/** Attributes that are on or off, each with the word for "on". */
const SWITCHES = new Map<string, [key: 'visible' | 'bold' | 'italic' | 'underline', on: string]>([
  ['style.visibility', ['visible', 'visible']],
  ['style.fontweight', ['bold', 'bold']],
  ['style.fontstyle', ['italic', 'italic']],
  ['style.textdecorationunderline', ['underline', 'true']],
]);

/**
 * In lower case, because the keys of `COLORS` and `SWITCHES` are.
 */
export const attributeOf = (behaviour: XMLNode) =>
  behaviour.childElementOptional('p:cBhvr', 'p:attrNameLst', 'p:attrName')?.text.trim().toLowerCase() ?? '';

/** Whether it changes the letters of its target, and not its box. */
export const stylesText = (attribute: string) =>
  COLORS.get(attribute) === 'textcolor' || (SWITCHES.has(attribute) && !showsOrHides(attribute));

/**
 * Kept apart from the other switches: it acts on the whole target, and an effect that has it gets
 * no showing or hiding track of its own.
 */
export const showsOrHides = (attribute: string) => attribute === 'style.visibility';

/** What a behaviour element does; nothing for a kind or an attribute that isn't known. */
export function readChange(node: XMLNode, context: BehaviourContext): Change | undefined {
  // Motion, scaling and rotation give a change in every case. The others give nothing when their
  // value, filter or attribute can't be used, and the effect then makes no track for them.
  switch (node.name) {
    case 'p:set':
      return setting(attributeOf(node), node.childElementOptional('p:to'), context);
    case 'p:anim':
      return animation(node, context);
    case 'p:animEffect':
      return filter(node);
    case 'p:animMotion':
      return motion(node, context);
    case 'p:animScale':
      return scaling(node);
    case 'p:animRot':
      return rotation(node);
    case 'p:animClr':
      return colouring(node, context);
    default:
      return undefined;
  }
}

/**
 * Tries a switch, then a colour, then a number. For a switch, any word but the one for "on" means
 * off: "hidden" sets `visible` to false.
 */
function setting(
  attribute: string,
  holder: XMLNode | undefined,
  context: BehaviourContext,
): Change | undefined {
  const text = textOfValue(holder);
  const [switchKey, on] = SWITCHES.get(attribute) ?? [];
  if (switchKey) return ({ values }) => (values[switchKey] = text === on);
  const colorKey = COLORS.get(attribute);
  // The colour element sits two levels down, inside the value element that the holder wraps.
  const color = colorKey && context.colorOf(holder?.elements[0]?.elements[0]);
  if (color) return ({ values }) => (values[colorKey] = color);
  const property = NUMBER_PROPERTIES.get(attribute);
  const formula = parseFormula(text);
  // The formula is parsed once but worked out at each call, from the pose as it then stands.
  return property && formula && ((pose) => (pose[property] = formula(variablesOf(pose))));
}

function animation(node: XMLNode, context: BehaviourContext): Change | undefined {
  const attribute = attributeOf(node);
  const property = NUMBER_PROPERTIES.get(attribute);
  if (property) return numberChange(node, property);
  // Words and colours jump from frame to frame, as in a blink.
  const frames = timedValues(node).map(({ at, value }) => ({
    at,
    change: setting(attribute, value, context),
  }));
  // This also catches an empty list, which `between` can't take.
  if (!frames.some(({ change }) => change)) return undefined;
  // The earlier neighbour counts, so a frame holds until the next one's time: with frames at 0 and
  // 0.5, progress 0.3 gives the first and 0.5 already the second.
  return (pose, progress) => between(frames, progress)[0].change?.(pose, 1);
}

function filter(node: XMLNode): Change | undefined {
  const name = node.attr.getString('filter', '');
  const leaving = node.attr.getStringOptional('transition') === 'out';
  // Multiplied, so that fades running together add up: an exit at 0.25 leaves 0.75 of the fade
  // that the pose already has.
  if (name === 'fade') return (pose, progress) => (pose.fade *= leaving ? 1 - progress : progress);
  const clipAt = clipOfFilter(name, leaving);
  if (!clipAt) return undefined;
  return ({ values }, progress) => {
    // A finished entrance sets no clip, as nothing is left to cut. An exit sets one at its end
    // too, or the shape would be back in full.
    if (leaving || progress < 1) values.clip = clipAt(progress);
  };
}

/** The `p:from`, `p:to` and `p:by` of a behaviour along one axis, as shares. */
function endsOf(node: XMLNode, axis: 'x' | 'y') {
  // The callers unpack the three by position. A missing end stays undefined, unlike a given 0, so
  // that their defaults apply.
  return ['p:from', 'p:to', 'p:by'].map((name) => {
    const text = node.childElementOptional(name)?.attr.getStringOptional(axis);
    return text === undefined ? undefined : shareOf(text);
  });
}

function motion(node: XMLNode, { slideWidth, slideHeight }: SlideSize): Change {
  const pointAt = parseMotionPath(node.attr.getString('path', ''), slideWidth / slideHeight);
  if (pointAt)
    return (pose, progress) => {
      // A path starts from where the slide has the shape, also when an earlier one has moved it.
      const [x, y] = pointAt(progress);
      pose.x = pose.rest.x + x;
      pose.y = pose.rest.y + y;
    };
  // `to` wins over `by`, which is a distance here: from 0.2 by 0.3 stands at 0.35 half way.
  return onBothAxes(node, (pose, axis, [from = pose[axis], to, by = 0], progress) => {
    pose[axis] = mix(from, to ?? from + by, progress);
  });
}

function scaling(node: XMLNode): Change {
  // `by` is a factor here, hence the default of 1: from 1.5 by 2 ends at 3 and stands at 2.25 half
  // way.
  return onBothAxes(node, (pose, axis, [given, to, by = 1], progress) => {
    const key = axis === 'x' ? 'growX' : 'growY';
    const from = given ?? pose[key];
    pose[key] = mix(from, to ?? from * by, progress);
  });
}

function onBothAxes(
  node: XMLNode,
  change: (pose: Pose, axis: 'x' | 'y', ends: (number | undefined)[], progress: number) => void,
): Change {
  const [across, down] = [endsOf(node, 'x'), endsOf(node, 'y')];
  return (pose, progress) => {
    change(pose, 'x', across, progress);
    change(pose, 'y', down, progress);
  };
}

function rotation(node: XMLNode): Change {
  // Mixed in the file's angle units, while the pose holds degrees; `Degree` converts on the way in
  // and out.
  const [from, to, by = 0] = ['from', 'to', 'by'].map((name) => numberOf(node, name));
  return (pose, progress) => {
    const start = from ?? pose.rotation * Degree;
    pose.rotation = mix(start, to ?? start + by, progress) / Degree;
  };
}

/** The browser does the mixing: only it knows the colour that a run of text has. */
function colouring(node: XMLNode, context: BehaviourContext): Change | undefined {
  const key = COLORS.get(attributeOf(node));
  const [from, to] = ['p:from', 'p:to'].map((name) =>
    context.colorOf(node.childElementOptional(name)?.elements[0]),
  );
  const shift = node.childElementOptional('p:by', 'p:hsl');
  // One of `to` and `shift` exists from here on, which the `!` below relies on.
  if (!key || !(to ?? shift)) return undefined;
  const space = node.attr.getStringOptional('clrSpc') === 'hsl' ? 'hsl' : 'srgb';
  return ({ values, rest }, progress) => {
    // `currentcolor` lets each run start from its own colour, which the pose doesn't know.
    const own = key === 'textcolor' ? 'currentcolor' : (rest[key] ?? 'transparent');
    const start = from ?? values[key] ?? own;
    if (!to) values[key] = shifted(start, shift!, progress);
    else if (progress === 1) values[key] = to;
    else values[key] = `color-mix(in ${space}, ${to} ${(progress * 100).toFixed(1)}%, ${start})`;
  };
}

function shifted(color: string, hsl: XMLNode, progress: number): string {
  // Degrees for the hue, percentage points for the other two: a shift of 0.5 in `s` adds 25 at
  // half progress.
  const hue = ((numberOf(hsl, 'h') ?? 0) / Degree) * progress;
  const [s, l] = ['s', 'l'].map((name) => shareOf(hsl.attr.getStringOptional(name)) * 100 * progress);
  return `hsl(from ${color} calc(h + ${hue}) calc(s + ${s}) calc(l + ${l}))`;
}
