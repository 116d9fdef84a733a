// Timing trees as XML, with any behaviour in them.

const start = (delay: number | 'indefinite') => `<p:stCondLst><p:cond delay="${delay}"/></p:stCondLst>`;

const container = (
  delay: number | 'indefinite',
  content: string,
  attributes = '',
  [before, after] = ['', ''],
) =>
  `<p:par><p:cTn ${attributes}>${start(delay)}${before}<p:childTnLst>${content}</p:childTnLst>${after}</p:cTn></p:par>`;

export interface BehaviourOptions {
  attribute?: string;
  /** What follows the target in the behaviour's element. */
  content?: string;
  /** Attributes of its time node. */
  time?: string;
  spId?: number;
  /** What narrows the target down. */
  part?: string;
}

/** `tag` may be followed by attributes. It takes a second, and holds. */
export function behaviour(tag: string, options: BehaviourOptions = {}): string {
  const { attribute = '', content = '', time = 'dur="1000" fill="hold"', spId = 2, part = '' } = options;
  return `<p:${tag}><p:cBhvr><p:cTn ${time}/><p:tgtEl><p:spTgt spid="${spId}">${part}</p:spTgt></p:tgtEl>
    <p:attrNameLst><p:attrName>${attribute}</p:attrName></p:attrNameLst></p:cBhvr>${content}</p:${tag.split(' ')[0]}>`;
}

/** Key frames: each a time from 0 to 1, a value, and maybe a formula. */
export function keyFrames(attribute: string, ...frames: [number, string, string?][]): string {
  const list = frames.map(
    ([at, value, formula = '']) =>
      `<p:tav tm="${at * 100000}" fmla="${formula}"><p:val><p:strVal val="${value}"/></p:val></p:tav>`,
  );
  return behaviour('anim', { attribute, content: `<p:tavLst>${list.join('')}</p:tavLst>` });
}

export interface EffectOptions {
  time?: string;
  delay?: number;
  /** When the group around it begins, as for "after previous". */
  after?: number;
  /** Children of its time node that stand before the behaviours, and side effects. */
  head?: string;
  side?: string;
}

export function effect(presetClass: string, behaviours: string, options: EffectOptions = {}): string {
  const { time = '', delay = 0, after = 0, head = '', side = '' } = options;
  const around: [string, string] = [head, `<p:subTnLst>${side}</p:subTnLst>`];
  return container(after, container(delay, behaviours, `presetClass="${presetClass}" ${time}`, around));
}

export const click = (...effects: string[]) => container('indefinite', effects.join(''));

/** A first step that waits for no click. */
export const opening = (...effects: string[]) => container(0, effects.join(''));

export const command = (cmd: string, spId = 2) =>
  effect('mediacall', behaviour(`cmd cmd="${cmd}"`, { spId }));

export const soundOf = (id: string) =>
  `<p:audio><p:cMediaNode><p:cTn/><p:tgtEl><p:sndTgt r:embed="${id}"/></p:tgtEl></p:cMediaNode></p:audio>`;
