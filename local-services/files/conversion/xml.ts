import { DOMParser, type Element } from '@xmldom/xmldom';

const USUAL = 'http://schemas.openxmlformats.org';

/** The renderer knows elements by these prefixes, whichever a file has chosen. */
const NAMESPACES = {
  a: `${USUAL}/drawingml/2006/main`,
  p: `${USUAL}/presentationml/2006/main`,
  r: `${USUAL}/officeDocument/2006/relationships`,
  mc: `${USUAL}/markup-compatibility/2006`,
};
const PREFIXES = new Map(Object.entries(NAMESPACES).map(([prefix, uri]) => [uri, prefix]));
const DECLARATIONS = Object.fromEntries([...PREFIXES].map(([uri, prefix]) => [`xmlns:${prefix}`, uri]));

/** Real slides stay under 40. Whoever walks a tree thousands deep runs out of stack. */
const MAX_DEPTH = 200;

/** Attributes in which "50%" is a text. */
const FREE_TEXT = /^(name|descr|title|tooltip|typeface|char)$/;
const PERCENTAGE = /^-?\d+(\.\d+)?%$/;

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** Characters that XML forbids are dropped: a browser would refuse the whole file for one. */
const escaped = (text: string) =>
  text
    .replace(/[^\t\n\r -\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu, '')
    .replace(/[&<>"]/g, (character) => ESCAPES[character]!);

/** Stands among the elements for a piece of text, which a drawing may have between them. */
const TEXT = '#text';

/** An element of an office file. There, an element holds either elements or text. */
export class Tag {
  constructor(
    public name: string,
    public attributes: Record<string, string> = {},
    public children: Tag[] = [],
    public text = '',
  ) {}

  get localName(): string {
    return this.name.slice(this.name.indexOf(':') + 1);
  }

  child(...path: string[]): Tag | undefined {
    return path.reduce<Tag | undefined>((tag, name) => tag?.children.find((c) => c.name === name), this);
  }

  /** Itself and all below it, in the order of the file. */
  all(found: Tag[] = []): Tag[] {
    found.push(this);
    for (const child of this.children) child.all(found);
    return found;
  }

  /** At any depth. */
  find(name: string): Tag | undefined {
    return this.findAll(name)[0];
  }

  findAll(name: string): Tag[] {
    return this.all().filter((tag) => tag.name === name);
  }

  number(attribute: string): number | undefined {
    const value = Number(this.attributes[attribute] || NaN);
    return Number.isFinite(value) ? value : undefined;
  }

  flag(attribute: string): boolean | undefined {
    const value = this.attributes[attribute];
    return value === undefined ? undefined : value === '1' || value === 'true';
  }

  /** Takes out what fits, at any depth. */
  remove(fits: (tag: Tag) => boolean): void {
    this.children = this.children.filter((child) => !fits(child));
    for (const child of this.children) child.remove(fits);
  }

  clone(): Tag {
    const children = this.children.map((child) => child.clone());
    return new Tag(this.name, { ...this.attributes }, children, this.text);
  }

  toString(): string {
    if (this.name === TEXT) return escaped(this.text);
    const attributes = Object.entries(this.attributes).map(([name, value]) => ` ${name}="${escaped(value)}"`);
    const content = this.children.length ? this.children.join('') : escaped(this.text);
    return `<${this.name}${attributes.join('')}${content ? `>${content}</${this.name}>` : '/>'}`;
  }

  /** As a file of its own. */
  toDocument(): string {
    const root = new Tag(this.name, { ...this.attributes, ...DECLARATIONS }, this.children);
    return `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n${root.toString()}`;
  }
}

/** Strict files have other addresses for the same things. */
const usualUri = (uri: string) =>
  uri.replace(/^http:\/\/purl\.oclc\.org\/ooxml\/(\w+)\//, `${USUAL}/$1/2006/`);

function nameOf(node: Pick<Element, 'namespaceURI' | 'localName' | 'nodeName'>): string {
  const prefix = node.namespaceURI && PREFIXES.get(usualUri(node.namespaceURI));
  return prefix ? `${prefix}:${node.localName}` : node.nodeName;
}

/** Strict files also write "50%" for 50000. */
function usualValue(tag: string, name: string, value: string): string {
  if (name === 'uri' || name === 'Type' || name.startsWith('xmlns')) return usualUri(value);
  if (!PERCENTAGE.test(value) || FREE_TEXT.test(name) || tag === 'p:strVal') return value;
  return String(Math.round(parseFloat(value) * 1000));
}

function toTag(element: Element, depth: number, isDrawing: boolean): Tag {
  if (depth > MAX_DEPTH) throw new Error('The elements are nested too deeply');
  const tag = new Tag(nameOf(element));
  for (const attribute of element.attributes) {
    const name = nameOf(attribute);
    if (Object.hasOwn(DECLARATIONS, name)) continue;
    // In a drawing "50%" means what it says.
    tag.attributes[name] = isDrawing ? attribute.value : usualValue(tag.name, name, attribute.value);
  }
  for (let node = element.firstChild; node; node = node.nextSibling) {
    if (node.nodeType === node.ELEMENT_NODE) tag.children.push(toTag(node as Element, depth + 1, isDrawing));
    if (node.nodeType !== node.TEXT_NODE && node.nodeType !== node.CDATA_SECTION_NODE) continue;
    if (isDrawing) tag.children.push(new Tag(TEXT, {}, [], node.nodeValue ?? ''));
    else tag.text += node.nodeValue;
  }
  return tag;
}

function decode(bytes: Buffer): string {
  const encoding = { fffe: 'utf-16le', feff: 'utf-16be' }[bytes.toString('hex', 0, 2)] ?? 'utf-8';
  return new TextDecoder(encoding).decode(bytes);
}

/** The root element, with the usual prefixes and values. Throws unless the file is sound. */
export function parseXml(content: Buffer | string): Tag {
  const text = typeof content === 'string' ? content : decode(content);
  const parser = new DOMParser({
    locator: false,
    // The default also turns Unicode's line separators into line feeds.
    normalizeLineEndings: (source) => source.replace(/\r\n?/g, '\n'),
    onError(level, message) {
      if (level !== 'warning') throw new Error(message);
    },
  });
  const { doctype, documentElement } = parser.parseFromString(text, 'text/xml');
  // No office file has one; entities that expand without end do.
  if (doctype || !documentElement) throw new Error('This is no XML of an office file');
  return toTag(documentElement, 0, documentElement.localName === 'svg');
}

/** An element written by us, with the usual prefixes. */
export const fragment = (xml: string): Tag =>
  parseXml(new Tag('root', DECLARATIONS).toString().replace(/\/>$/, () => `>${xml}</root>`)).children[0]!;
