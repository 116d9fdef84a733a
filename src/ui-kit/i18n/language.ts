import { offerGlobals } from '../../base/offer-globals';

/** The language stands apart from its texts: a host page has `changeLanguage` before those are loaded. */

let current = 'en';

export const currentLanguage = (): string => current;

/** Components show the new language when they next render; nothing is redrawn by the change itself. */
export function changeLanguage(language: string): void {
  current = language;
}

declare global {
  // eslint-disable-next-line no-var
  var changeLanguage: (language: string) => void;
}

// Host pages switch the language through the global object.
offerGlobals({ changeLanguage });
