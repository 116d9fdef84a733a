import { type KeyboardEvent, useRef } from 'react';

/** Ms without a key, after which the next one begins a new word. */
const PAUSE = 600;

const isWritten = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  key.length === 1 && !ctrlKey && !metaKey && !altKey;

/** Finds what somebody types among labels, from the present place on. One letter again and again goes round. */
export function useTypeAhead(labels: string[]) {
  const word = useRef({ text: '', end: -PAUSE });
  return (event: KeyboardEvent, present: number): number | undefined => {
    const { text: before, end } = word.current;
    const begun = event.timeStamp - end < PAUSE ? before : '';
    // A blank ends no word: by itself it is a click.
    if (!isWritten(event) || (event.key === ' ' && !begun)) return undefined;
    const text = begun + event.key.toLowerCase();
    word.current = { text, end: event.timeStamp };
    const isOneLetter = new Set(text).size === 1;
    const wanted = isOneLetter ? text[0]! : text;
    const first = isOneLetter ? present + 1 : present;
    const order = labels.map((_, index) => (first + index) % labels.length);
    return order.find((index) => labels[index]!.toLowerCase().startsWith(wanted)) ?? present;
  };
}
