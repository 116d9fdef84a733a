/*
 * Connects the names of XML elements with the functions that compute their style. `attributesOf`
 * finds the function in a table and runs it on the node, while `elementOf` answers requests for a
 * background picture or a shape's geometry. No result is kept here, so a repeated request calls
 * the style function again.
 */
import type { XMLNode } from '../xml';
import { ImageFill } from './fill';
import {
  backgroundAttributes,
  backgroundOf,
  geometryOf,
  groupAttributes,
  shapeAttributes,
} from './shape-style';
import type { SlideParts } from './slide-parts';
import { cellAttributes } from './table-style';
import { bodyStyleOf, paragraphStyleOf, runStyleOf } from './text-style';

type Picker = (node: XMLNode) => Record<string, unknown>;

/**
 * A run is styled from its paragraph, so it needs a parent; its own `a:rPr` may be absent.
 */
const runAttributes: Picker = (run) => runStyleOf(run.parent!, run.childElementOptional('a:rPr'));

/**
 * In a `Map`, an element name such as "constructor" finds nothing, where a plain object would
 * return an inherited member.
 */
const PICKERS = new Map(
  Object.entries<Picker>({
    'p:sp': shapeAttributes,
    'p:cxnSp': shapeAttributes,
    'p:pic': shapeAttributes,
    'p:graphicFrame': shapeAttributes,
    'p:grpSp': groupAttributes,
    'p:spTree': groupAttributes,
    'p:cSld': backgroundAttributes,
    'a:tcPr': cellAttributes,
    'a:bodyPr': (properties) => bodyStyleOf(properties.parent!),
    'a:p': (paragraph) => ({ ...runStyleOf(paragraph), ...paragraphStyleOf(paragraph) }),
    'a:r': runAttributes,
    'a:br': runAttributes,
    'a:fld': runAttributes,
    'a:endParaRPr': (mark) => runStyleOf(mark.parent!, mark),
  }),
);

/** Gives the nodes of one slide's parts their computed attributes and elements. */
export class Pickers {
  /** Set once, when all parts are parsed. */
  slideContext?: SlideParts;

  attributesOf(node: XMLNode): Record<string, unknown> {
    return PICKERS.get(node.name)?.(node) ?? {};
  }

  elementOf(node: XMLNode, name: string): XMLNode | undefined {
    // This name is a request and not an element: the result is the background's fill element, or
    // undefined if the background isn't a picture.
    if (name === 'getBackgroundImageFill') {
      const fill = backgroundOf(node);
      return fill instanceof ImageFill ? fill.blipFill : undefined;
    }
    const geometry = geometryOf(node);
    // The geometry is given only under its own element name, so asking a shape for the other kind
    // yields undefined.
    return geometry?.name === name ? geometry : undefined;
  }
}

export const createSlidePickers = (): Pickers => new Pickers();
