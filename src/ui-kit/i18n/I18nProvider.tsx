import { type ReactNode, useState } from 'react';
import { changeLanguage } from './translator';

/** Switches while it renders, not in an effect: the texts of its children are read right after. */
export function I18nProvider({ language, children }: { language: string; children?: ReactNode }) {
  const [shown, setShown] = useState<string>();
  if (shown !== language) {
    setShown(language);
    changeLanguage(language);
  }
  return children;
}
