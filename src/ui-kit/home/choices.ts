import { transI18n } from '../i18n/translator';
import type { SelectOption } from '../inputs/useChoice';
import type { HomeLanguage, HomeRegion, HomeRole, Scenario } from './home-props';

/** Each text by its key: the language may change while the page is shown. */
const translated = <V>(entries: [key: string, value: V][]): SelectOption<V>[] =>
  entries.map(([key, value]) => ({ label: transI18n(key), value }));

export const scenarios = () =>
  translated<Scenario>([
    ['home.roomType_1v1', '1v1'],
    ['home.roomType_interactiveSmallClass', 'mid-class'],
    ['home.roomType_interactiveBigClass', 'big-class'],
  ]);

export const roles = () =>
  translated<HomeRole>([
    ['home.role_teacher', 'teacher'],
    ['home.role_student', 'student'],
    ['home.role_assistant', 'assistant'],
    ['home.role_audience', 'incognito'],
  ]);

export const LANGUAGES: SelectOption<HomeLanguage>[] = [
  { label: '中文', value: 'zh' },
  { label: 'English', value: 'en' },
];

export const REGIONS = (['NA', 'AP', 'CN', 'EU'] as const).map((value): SelectOption<HomeRegion> => ({
  label: value,
  value,
}));
