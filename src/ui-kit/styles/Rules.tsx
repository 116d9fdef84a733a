import { useCallback } from 'react';
import { adoptRules, WEIGHT } from '../../base/style-sheets';

const ROOT = /(\.orvana-classroom)+/g;

/** What stands in an element of the class `foreign` is the host page's, and keeps the look that it has there. */
const NOT_FOREIGN = ':where(:not(.foreign *))';

function spareForeign({ cssRules }: CSSStyleSheet | CSSGroupingRule): void {
  const spare = (selector: string) => selector.replace(/::|$/, `${NOT_FOREIGN}$&`);
  for (const rule of cssRules as Iterable<CSSStyleRule>) {
    if (rule.selectorText) rule.selectorText = rule.selectorText.split(',').map(spare).join(',');
    if (rule.cssRules) spareForeign(rule);
  }
}

interface SharedSheet {
  users: number;
  remove(): void;
}

/** By place and text. A second copy of the kit's rules would outdo what a classroom has added to the first. */
const adopted = new WeakMap<Node, Map<string, SharedSheet>>();

function adoptOnce(place: Document | ShadowRoot, rules: string): () => void {
  const sheets = adopted.get(place) ?? new Map<string, SharedSheet>();
  const sheet = sheets.get(rules) ?? {
    users: 0,
    remove: adoptRules(place, rules.replace(ROOT, `$&${WEIGHT}`), spareForeign),
  };
  adopted.set(place, sheets.set(rules, sheet));
  sheet.users++;
  return () => {
    if (--sheet.users > 0) return;
    sheets.delete(rules);
    sheet.remove();
  };
}

/** Rules below `.orvana-classroom`. They hold as long as it is drawn, and before what follows it is measured. */
export function Rules({ children: rules }: { children: string }) {
  const adopt = useCallback(
    (mark: HTMLTemplateElement) => {
      const place = mark.isConnected ? (mark.getRootNode() as Document | ShadowRoot) : mark.ownerDocument;
      return adoptOnce(place, rules);
    },
    [rules],
  );
  return <template ref={adopt} />;
}
