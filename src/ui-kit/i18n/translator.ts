import { createInstance } from 'i18next';
import { en } from './en';
import { currentLanguage } from './language';
import { zh } from './zh';

export { changeLanguage } from './language';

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

type PathIn<T, K = keyof T> = K extends keyof T & string
  ? T[K] extends string
    ? K
    : `${K}.${PathIn<T[K]>}`
  : never;

/** The key of a text that is there. */
export type TextKey = PathIn<typeof en>;

/** Of a key that is put together as the classroom runs, the compiler knows only that it is text: any may come. */
type Checked<K extends string> = Record<never, never> extends Record<K, unknown> ? K : TextKey;

/** What is empty, false or 0 leaves its place empty. */
export type TextValues = Record<string, string | number | boolean | null | undefined>;

/** The text of a key in the current language, or the key itself where that language lacks one. */
export function transI18n<K extends string>(key: K & Checked<K>, params: TextValues = {}): string {
  return Object.entries(params).reduce(
    // The value comes from a function: as a plain replacement text its "$&" would be a pattern.
    (filled, [name, value]) => filled.replace(`{${name}}`, () => (value ? String(value) : '')),
    tables.t(key, { lng: currentLanguage(), skipInterpolation: true }),
  );
}
