import { createInstance } from 'i18next';
import { offerGlobals } from '../../base/offer-globals';
import { en } from './en';
import { zh } from './zh';

/**
 * An instance of its own, as a host page may use the library's common one. It only looks texts up: a key is the
 * path to its text ("toast.start_recording.title"), and a language that lacks one borrows from no other.
 */
const tables = createInstance({
  lng: 'en',
  fallbackLng: false,
  load: 'currentOnly',
  nsSeparator: false,
  initAsync: false,
  returnedObjectHandler: (key) => key,
  resources: { en: { translation: en }, zh: { translation: zh } },
});

const report = (error: unknown) => console.error('the texts could not be set up', error);

tables.init().catch(report);

/** Components show the new language when they next render; nothing is redrawn by the change itself. */
export function changeLanguage(language: string): void {
  tables.changeLanguage(language).catch(report);
}

/** What is empty, false or 0 leaves its place empty. */
export type TextValues = Record<string, string | number | boolean | null | undefined>;

/** The text of a key in the current language, or the key itself where that language lacks one. */
export function transI18n(key: string, params: TextValues = {}): string {
  return Object.entries(params).reduce(
    // The value comes from a function: as a plain replacement text its "$&" would be a pattern.
    (filled, [name, value]) => filled.replace(`{${name}}`, () => (value ? String(value) : '')),
    tables.t(key, { skipInterpolation: true }),
  );
}

declare global {
  // eslint-disable-next-line no-var
  var changeLanguage: (language: string) => void;
}

// Host pages switch the language through the global object.
offerGlobals({ changeLanguage });
