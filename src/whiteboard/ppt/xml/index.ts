export { Attributes } from './attributes';
export { oncePerNode, TagOrExpr, XMLDocumentNode, XMLNode, XMLNodeRuntime, type PartKind } from './node';
export { parseXML, type RawElement } from './parse';
