import type { XMLDocumentNode, XMLNode } from '../xml';
import type { PlaceholderIndex } from './placeholders';

/** Family → address of a font file. "*" serves every family, with "*-bold", "*-italic" and "*-bold-italic". */
export type UserFonts = Readonly<Record<string, string | undefined>>;

/** What it takes to read a colour. */
export interface ThemeContext {
  readonly theme: XMLDocumentNode;
  /** The colour map in force: the slide's own, else its layout's, else the master's. */
  readonly masterThemeColorMapping: Readonly<Record<string, string | undefined>>;
}

/** Everything that an element of one slide may inherit from. */
export interface SlideParts extends ThemeContext {
  readonly slide: XMLDocumentNode;
  readonly layout: XMLDocumentNode;
  readonly layoutIndex: PlaceholderIndex;
  readonly master: XMLDocumentNode;
  readonly masterIndex: PlaceholderIndex;
  readonly main: XMLDocumentNode;
  readonly tableStyles?: XMLDocumentNode;
  readonly userFonts?: UserFonts;
}

export function partsOf(node: XMLNode): SlideParts {
  const parts = node.runtime.pickers?.slideContext;
  if (!parts) throw new Error(`${node.name} belongs to no slide`);
  return parts;
}

export function colorMappingOf(slide: XMLDocumentNode, layout: XMLDocumentNode, master: XMLDocumentNode) {
  const override = ({ element }: XMLDocumentNode) =>
    element?.childElementOptional('p:clrMapOvr', 'a:overrideClrMapping');
  const map = override(slide) ?? override(layout) ?? master.element?.childElementOptional('p:clrMap');
  return map?.attr.attributes ?? {};
}
