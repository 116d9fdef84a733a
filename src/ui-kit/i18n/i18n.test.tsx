/*
 * These tests cover filling in of values, missing texts and the moment a language takes effect.
 * They use the real tables, so a reworded text can fail them too. Lookup and provider share one
 * current language kept in a module, and the tests change it both through the global function and
 * through the component.
 */
import { render } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { I18nProvider } from './I18nProvider';
import { changeLanguage, transI18n } from './translator';

// The language outlives a test, so without this the next one would start in "fr" or "zh".
afterEach(() => changeLanguage('en'));

it('fills in values as they are, also those that look like patterns or placeholders', () => {
  expect(transI18n('error.unknown', { errCode: '1', message: '$& {x}' })).toBe(
    'Unknown error occured. Code: 1 Details: $& {x}',
  );
  // 0 counts as nothing and empties its place, while `message` was not given at all and its
  // placeholder stays.
  expect(transI18n('error.unknown', { errCode: 0 })).toBe('Unknown error occured. Code:  Details: {message}');
});

it('gives the key where the language has no text, and never that of another language', () => {
  expect(transI18n('toast.start_recording' as string)).toBe('toast.start_recording');
  globalThis.changeLanguage('zh');
  expect(transI18n('toast.failed_to_send_reward')).toBe('发送奖励失败');
  expect(transI18n('error.conflict')).toBe('error.conflict');
  globalThis.changeLanguage('fr');
  expect(transI18n('send')).toBe('send');
});

it('shows the very first texts in the language of the provider', () => {
  const seen: string[] = [];
  const Text = () => {
    seen.push(transI18n('send'));
    return null;
  };
  const page = (language: string) => (
    <I18nProvider language={language}>
      <Text />
    </I18nProvider>
  );
  const { rerender } = render(page('zh'));
  rerender(page('en'));
  // One entry for each render: had the switch come after the children, the first would be "Send".
  expect(seen).toEqual(['发送', 'Send']);
});
