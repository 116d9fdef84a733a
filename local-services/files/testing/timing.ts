// A test slide's animations, as XML. Time nodes say id="#" until `timing` numbers them.

const delay = (ms: number | 'indefinite') => `<p:stCondLst><p:cond delay="${ms}"/></p:stCondLst>`;

/**
 * An "indefinite" start waits until the sequence around it moves on, while 0 starts together with
 * the parent.
 */
const node = (attributes: string, start: number | 'indefinite', content: string) =>
  `<p:par><p:cTn id="#" fill="hold" ${attributes}>${delay(start)}<p:childTnLst>${content}</p:childTnLst></p:cTn></p:par>`;

/**
 * `list` says what the event does: start a sequence, or take it forward or back.
 */
const when = (list: string, event: string, target: string) =>
  `<p:${list}><p:cond evt="${event}" delay="0"><p:tgtEl>${target}</p:tgtEl></p:cond></p:${list}>`;

/**
 * An empty filter means there is nothing to animate: the shape is just switched on or off.
 */
const EFFECTS = {
  appear: { preset: 1, filter: '' },
  fade: { preset: 10, filter: 'fade' },
  wipe: { preset: 22, filter: 'wipe(left)' },
};

export interface StepOptions {
  effect?: keyof typeof EFFECTS;
  /** The shape goes instead of coming. */
  exit?: boolean;
  /** Only this paragraph, counted from 0. */
  paragraph?: number;
  /**
   * Length of the fade or wipe, 500 when left out; "appear" makes no use of it.
   */
  ms?: number;
}

/** One click, at which a shape appears. */
export function clickStep(shapeId: number, options: StepOptions = {}): string {
  const { effect = 'appear', exit = false, paragraph, ms = 500 } = options;
  const { preset, filter } = EFFECTS[effect];
  // Paragraph 0 is a valid choice, hence the test for undefined. Without a range the whole shape
  // is the target.
  const range =
    paragraph === undefined ? '' : `<p:txEl><p:pRg st="${paragraph}" end="${paragraph}"/></p:txEl>`;
  const target = `<p:tgtEl><p:spTgt spid="${shapeId}">${range}</p:spTgt></p:tgtEl>`;
  // A shape that comes must be visible from the start, or its effect would run unseen. One that
  // goes is hidden only at the end: a fade of 500 ms hides it at 499. Without a filter it goes at
  // once.
  const visibility = `<p:set><p:cBhvr><p:cTn id="#" dur="1" fill="hold">${delay(exit && filter ? ms - 1 : 0)}</p:cTn>${target}
    <p:attrNameLst><p:attrName>style.visibility</p:attrName></p:attrNameLst></p:cBhvr>
    <p:to><p:strVal val="${exit ? 'hidden' : 'visible'}"/></p:to></p:set>`;
  const change = `<p:animEffect transition="${exit ? 'out' : 'in'}" filter="${filter}"><p:cBhvr><p:cTn id="#" dur="${ms}"/>${target}</p:cBhvr></p:animEffect>`;
  const kind = `presetID="${preset}" presetClass="${exit ? 'exit' : 'entr'}" presetSubtype="${effect === 'wipe' ? 8 : 0}"`;
  const content = filter ? visibility + change : visibility;
  // Three nested nodes, as PowerPoint writes them: the outer one waits for the click, the others
  // start with it at 0.
  return node('', 'indefinite', node('', 0, node(`${kind} grpId="0" nodeType="clickEffect"`, 0, content)));
}

/** Steps that a click on this shape takes. */
export function trigger(shapeId: number, steps: string[]): string {
  // The shape that is clicked, which needn't be one that the steps animate.
  const target = `<p:spTgt spid="${shapeId}"/>`;
  // The same click starts the sequence and takes it on to its next step, so each click on the
  // shape plays one step. These clicks aren't meant for the slide's main sequence.
  return `<p:seq concurrent="1" nextAc="seek"><p:cTn id="#" restart="whenNotActive" fill="hold" evtFilter="cancelBubble" nodeType="interactiveSeq">
    ${when('stCondLst', 'onClick', target)}<p:childTnLst>${steps.join('')}</p:childTnLst></p:cTn>
    ${when('nextCondLst', 'onClick', target)}</p:seq>`;
}

/**
 * Here the slide as a whole is the target: going on plays the next step, and going back returns to
 * the one before.
 */
const mainSequence = (steps: string[]) =>
  `<p:seq concurrent="1" nextAc="seek"><p:cTn id="#" dur="indefinite" nodeType="mainSeq"><p:childTnLst>${steps.join('')}</p:childTnLst></p:cTn>
    ${when('prevCondLst', 'onPrev', '<p:sldTgt/>')}${when('nextCondLst', 'onNext', '<p:sldTgt/>')}</p:seq>`;

export function timing(steps: string[], triggers: string[]): string {
  // Triggers stand beside the main sequence, not in it, and a slide with triggers alone has no
  // main sequence.
  const sequences = (steps.length ? mainSequence(steps) : '') + triggers.join('');
  // A slide without animations gets no timing element, not an empty one.
  if (!sequences) return '';
  let id = 0;
  // Numbers are given last, over the finished text, so that ids are unique however the steps were
  // combined. A single "appear" step gives 1 for the root, 2 for the main sequence, 3 to 5 for the
  // nested nodes and 6 for the visibility. The replacement is a function because it has to count
  // anew at each match.
  return `<p:timing><p:tnLst><p:par><p:cTn id="#" dur="indefinite" restart="never" nodeType="tmRoot">
    <p:childTnLst>${sequences}</p:childTnLst></p:cTn></p:par></p:tnLst></p:timing>`.replaceAll(
    'id="#"',
    () => `id="${++id}"`,
  );
}
