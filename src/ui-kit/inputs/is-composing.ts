import type { KeyboardEvent } from 'react';

/** Some browsers report the end of a word before its last key, which then only bears this number. */
const KEY_OF_INPUT_METHOD = 229;

/** The key chooses or ends a word of an input method, and means nothing else. */
export const isComposing = ({ nativeEvent }: KeyboardEvent): boolean =>
  nativeEvent.isComposing || nativeEvent.keyCode === KEY_OF_INPUT_METHOD;
