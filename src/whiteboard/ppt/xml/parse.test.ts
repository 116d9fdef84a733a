/*
 * Checks the XML reader together with the nodes and attributes built on it: what it accepts, what
 * it refuses, deep nesting and the catalogue mode. Most cases go through a runtime without
 * pickers; the catalogue case calls parseXML directly.
 */
import { expect, test } from 'vitest';
import { parseXML, TagOrExpr, XMLNodeRuntime } from '.';

const parse = (text: string) => new XMLNodeRuntime('slide').parse(text);

test('reads elements, attributes and text as programs write them', () => {
  const { element } = parse(`<?xml version="1.0"?>\n<!-- <b> --><a x = 'a>"b' share="50%" on="true">
    <t> 1 &lt; 2 &#x4e2d;&#25991; &amp;lt;<![CDATA[<&amp;>]]></t><u /></a >`);
  // References are decoded once, so an escaped ampersand before lt; stays text, and CDATA is not
  // decoded at all. The order of the children decides here, not the order of the names.
  expect(element!.childElement(new TagOrExpr('u', 't')).text).toBe(' 1 < 2 中文 &lt;<&amp;>');
  const { attr } = element!;
  expect([attr.getString('x'), attr.getNumber('share'), attr.getBoolean('on', false)]).toEqual([
    'a>"b',
    50000,
    true,
  ]);
  expect(() => attr.getString('constructor')).toThrow('a has no attribute "constructor"');
  expect(() => element!.childElement('u', 'v')).toThrow('a has no u/v');
  expect(parse('').element).toBeUndefined();
});

test.each([
  '<a><b></a>',
  '<a><b/>',
  '<a b=c/>',
  '<a></a></a>',
  '<a',
  '<!DOCTYPE a [<!ENTITY b "c">]><a>&b;</a>',
])('refuses %s', (text) => expect(() => parse(text)).toThrow(/^XML/));

test('depth costs no stack', () => {
  expect(parse('<a>'.repeat(50_000) + '</a>'.repeat(50_000)).element?.name).toBe('a');
});

test('reads a catalogue as any other text, also where an entry holds its own name', () => {
  const text =
    '<all><rect a="rect "><rect l="1"/><rects>rect</rects><rect><b/></rect ></rect><none/><c>x</c></all>';
  expect(parseXML(text, { isCatalogue: true })).toEqual(parseXML(text));
  // The cut falls inside the first entry. Its end is sought while the root is read, so the error
  // comes before anyone looks into the entry.
  expect(() => parseXML(text.slice(0, 50), { isCatalogue: true })).toThrow('XML ends inside rect');
});
