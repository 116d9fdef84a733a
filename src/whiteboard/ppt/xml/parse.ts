/**
 * Reads the XML of a converted deck. The browser's parser is of no use here: a host page that demands trusted types
 * refuses it, and a deck needs nothing but elements, attributes and text. So there are no entities of a document's
 * own either, and no recursion that a deep document could overflow.
 */

/** An element as it was written. It knows no slide, so slides that use the same master can share it. */
export interface RawElement {
  readonly name: string;
  readonly attributes: Record<string, string>;
  readonly children: RawElement[];
  text: string;
}

const NAME = String.raw`[^\s<>/=!?"']+`;
const TOKEN = new RegExp(
  [
    String.raw`<(${NAME})((?:\s+${NAME}\s*=\s*(?:"[^"<]*"|'[^'<]*'))*)\s*(/?)>`,
    String.raw`</(${NAME})\s*>`,
    String.raw`([^<]+)`,
    String.raw`<!\[CDATA\[([^]*?)\]\]>`,
    String.raw`<\?[^]*?\?>|<!--[^]*?-->`,
  ].join('|'),
  'y',
);
const ATTRIBUTE = /([^\s=]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;
const REFERENCE = /&(?:#x([\da-fA-F]+)|#(\d+)|(lt|gt|amp|quot|apos));/g;
const NAMED: Record<string, string> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" };
const LAST_CODE_POINT = 0x10ffff;

function decode(text: string): string {
  if (!text.includes('&')) return text;
  return text.replace(REFERENCE, (_all, hex?: string, decimal?: string, name?: string) => {
    if (name) return NAMED[name]!;
    const code = hex ? parseInt(hex, 16) : Number(decimal);
    return code <= LAST_CODE_POINT ? String.fromCodePoint(code) : '';
  });
}

function newElement(name: string, written: string): RawElement {
  const attributes: Record<string, string> = {};
  for (let found; (found = ATTRIBUTE.exec(written));) attributes[found[1]!] = decode(found[2] ?? found[3]!);
  return { name, attributes, children: [], text: '' };
}

/** The root element; none for an empty text. Throws when the text is not well formed. */
export function parseXML(source: string): RawElement | undefined {
  const top = newElement('', '');
  const open = [top];
  for (let at = 0; at < source.length; at = TOKEN.lastIndex) {
    TOKEN.lastIndex = at;
    const token = TOKEN.exec(source);
    if (!token) throw new Error(`XML is malformed at character ${at}`);
    const [, name, attributes, empty, closed, text, literal] = token;
    const parent = open.at(-1)!;
    if (name) {
      const element = newElement(name, attributes!);
      parent.children.push(element);
      if (!empty) open.push(element);
    } else if (closed) {
      if (open.pop()!.name !== closed) throw new Error(`XML closes ${closed} where ${parent.name} is open`);
    } else if (!parent.children.length) parent.text += text ? decode(text) : (literal ?? '');
  }
  if (open.length > 1) throw new Error(`XML ends inside ${open.at(-1)!.name}`);
  return top.children[0];
}
