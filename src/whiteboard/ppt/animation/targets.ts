import { oncePerNode, TagOrExpr, type XMLNode } from '../xml';
import { picturedTextOf, type PicturedText } from './pictured-text';
import { numberOf } from './timing';

/** Whatever moves on its own has a key. That of a shape is its id; those of its parts begin with it. */
export const backgroundKey = (spId: string) => `${spId}/background`;
export const paragraphKey = (spId: string, index: number) => `${spId}/${index}`;
export const shapeOfKey = (key: string) => key.split('/', 1)[0]!;

/** A run of text, a word of it, or a letter of that. */
export interface Piece {
  key: string;
  text: string;
  parts: Piece[];
}

/** What a behaviour names. */
export interface Target {
  spId: string;
  /** The boxes that it moves: the shape's, its background's, or those of some paragraphs. */
  keys: string[];
  /** The runs of text in these. */
  runs: XMLNode[];
  /** A series of a chart or a node of a diagram. These are drawn in one piece with their frame. */
  isPartOfPicture: boolean;
}

const runsOf = (paragraph: XMLNode) =>
  paragraph.elements.filter(({ name }) => name === 'a:r' || name === 'a:fld');
const textOf = (run: XMLNode) => run.childElementOptional('a:t')?.text ?? '';

/** The targets of one slide. */
export class Targets {
  /** The runs that some effect takes apart. */
  readonly pieces = new Map<XMLNode, Piece>();
  /** The shapes that are built by paragraph and drawn as a picture. */
  readonly picturedTexts = new Map<string, PicturedText>();
  private readonly pictured = new Map<string, PicturedText>();
  private readonly bodies = new Map<string, XMLNode>();

  constructor(shapeTree: XMLNode | undefined) {
    const queue = shapeTree ? [shapeTree] : [];
    for (const node of queue) {
      const id = node.childElementOptional('p:nvSpPr', 'p:cNvPr')?.attr.getStringOptional('id');
      const body = node.childElementOptional('p:txBody');
      if (id && body) this.addBody(id, body, node);
      else if (/^(p:spTree|p:grpSp|mc:)/.test(node.name)) queue.push(...node.elements);
    }
  }

  of(behaviour: XMLNode): Target | undefined {
    const named = behaviour.childElementOptional('p:cBhvr', 'p:tgtEl', 'p:spTgt');
    const spId = (named?.childElementOptional('p:subSp') ?? named)?.attr.getStringOptional('spid');
    if (!named || !spId) return undefined;
    const target = { spId, isPartOfPicture: named.hasChildElementWithName('p:graphicEl') };
    if (named.hasChildElementWithName('p:bg')) return { ...target, keys: [backgroundKey(spId)], runs: [] };
    const all = this.bodies.get(spId)?.elementsWithName('a:p') ?? [];
    const text = named.childElementOptional('p:txEl');
    if (!text) return { ...target, keys: [spId], runs: all.flatMap(runsOf) };
    const pictured = this.pictured.get(spId);
    if (pictured) this.picturedTexts.set(spId, pictured);
    const chosen = paragraphsIn(all, text);
    const keys = chosen.map((paragraph) => paragraphKey(spId, all.indexOf(paragraph)));
    return { ...target, keys, runs: chosen.flatMap(runsOf) };
  }

  /** The keys of the target's runs, words or letters, in the order of reading. Blanks have none. */
  textKeys({ spId, runs }: Target, unit: 'run' | 'word' | 'letter'): string[] {
    let pieces = runs.map((run) => this.pieceOf(run, spId));
    if (unit !== 'run') pieces = pieces.flatMap(({ parts }) => parts);
    if (unit === 'letter') pieces = pieces.flatMap(({ parts }) => parts);
    return pieces.filter(({ text }) => text.trim()).map(({ key }) => key);
  }

  /** A shape that comes a second time is the fallback for the first, and the one that is drawn. */
  private addBody(id: string, body: XMLNode, shape: XMLNode): void {
    const first = this.bodies.get(id);
    const pictured = first && picturedTextOf(first, shape);
    if (pictured) this.pictured.set(id, pictured);
    else this.bodies.set(id, body);
  }

  private readonly pieceOf = oncePerNode((run, spId: string): Piece => {
    const piece = split(`${spId}/run${this.pieces.size}`, textOf(run), [
      new Intl.Segmenter('en', { granularity: 'word' }),
      new Intl.Segmenter('en', { granularity: 'grapheme' }),
    ]);
    this.pieces.set(run, piece);
    return piece;
  });
}

function split(key: string, text: string, [segmenter, ...finer]: Intl.Segmenter[]): Piece {
  const segments = segmenter?.segment(text) ?? [];
  const parts = Array.from(segments, ({ segment, index }) => split(`${key}/${index}`, segment, finer));
  return { key, text, parts };
}

/** Old decks count characters, and mean the paragraphs that these lie in. */
function paragraphsIn(paragraphs: XMLNode[], text: XMLNode): XMLNode[] {
  const range = text.childElementOptional(new TagOrExpr('p:pRg', 'p:charRg'));
  const [first, last] = [numberOf(range, 'st') ?? 0, numberOf(range, 'end') ?? Infinity];
  if (range?.name !== 'p:charRg') return paragraphs.slice(first, last + 1);
  let end = 0;
  return paragraphs.filter((paragraph) => {
    const start = end;
    end += runsOf(paragraph).map(textOf).join('').length + 1;
    return start < last && end > first;
  });
}
