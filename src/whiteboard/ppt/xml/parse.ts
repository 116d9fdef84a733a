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

/** Where the element ends whose start tag ends at `from`. Only tags of its own name are looked at. */
function endOf(source: string, name: string, from: number): number {
  for (let at = from, depth = 1; (at = source.indexOf(name, at)) >= 0; at += name.length) {
    if (!/[\s/>]/.test(source[at + name.length] ?? '')) continue;
    const end = source.indexOf('>', at);
    if (source.startsWith('</', at - 2)) depth--;
    else if (source[at - 1] === '<' && source[end - 1] !== '/') depth++;
    if (!depth && end >= 0) return end + 1;
  }
  throw new Error(`XML ends inside ${name}`);
}

function unreadElement({ name, attributes }: RawElement, source: string): RawElement {
  let element: RawElement | undefined;
  const read = () => (element ??= parseXML(source)!);
  return {
    name,
    attributes,
    get children() {
      return read().children;
    },
    get text() {
      return read().text;
    },
  };
}

/**
 * The root element; none for an empty text. Throws when the text is not well formed. Of a catalogue, a long list
 * of which few entries are needed, each child of the root is read when it is first looked into.
 */
export function parseXML(source: string, { isCatalogue = false } = {}): RawElement | undefined {
  const top = newElement('', '');
  const open = [top];
  for (let at = 0; at < source.length; at = TOKEN.lastIndex) {
    TOKEN.lastIndex = at;
    const token = TOKEN.exec(source);
    if (!token) throw new Error(`XML is malformed at character ${at}`);
    const [, name, attributes, empty, closed, text, literal] = token;
    const parent = open.at(-1)!;
    if (name && !empty && isCatalogue && open.length === 2) {
      const end = (TOKEN.lastIndex = endOf(source, name, TOKEN.lastIndex));
      parent.children.push(unreadElement(newElement(name, attributes!), source.slice(at, end)));
    } else if (name) {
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
