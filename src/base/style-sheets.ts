/**
 * Matches every element and weighs as much as four ids. Our rules carry it, so that they and their reset outweigh
 * what a host page says, as in `#page main button`.
 */
export const WEIGHT = ':not(#_#_#_#_)';

/**
 * Gives the page these rules; the result takes them away again. A sheet made by script needs no leave of the page's
 * content-security policy, unlike a `style` element.
 */
export function adoptRules(
  place: Document | ShadowRoot,
  rules: string,
  prepare?: (sheet: CSSStyleSheet) => void,
): () => void {
  // A page without layout, as in tests, has no such list.
  if (!place.adoptedStyleSheets) return () => {};
  // A frame takes only sheets of its own making.
  const sheet = new (place.ownerDocument ?? place).defaultView!.CSSStyleSheet();
  sheet.replaceSync(rules);
  prepare?.(sheet);
  place.adoptedStyleSheets = [...place.adoptedStyleSheets, sheet];
  return () => {
    place.adoptedStyleSheets = place.adoptedStyleSheets.filter((other) => other !== sheet);
  };
}
