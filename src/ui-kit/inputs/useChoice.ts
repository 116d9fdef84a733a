/*
 * Keeps the state of a select's list and translates keys into moves and choices. Typing narrows
 * `options` to `offered`, and `pointed` is a place in that narrowed list, so whatever changes the
 * query must also set the place anew. Button and search field share one key handler, which tells
 * them apart by their tag.
 */
import { type KeyboardEvent, useState } from 'react';
import { isComposing } from './is-composing';
import { useTypeAhead } from './useTypeAhead';

export interface SelectOption<V = string> {
  label: string;
  value: V;
}

/**
 * An empty list gives 0 and not -1, and so does a value that isn't found.
 */
const within = (index: number, length: number) => Math.max(0, Math.min(index, length - 1));

/** The open list of a select: what it offers, which entry the keys are on, and how one is chosen. */
export function useChoice<V>(
  options: SelectOption<V>[],
  value: V | undefined,
  startsOpen: boolean,
  onChange?: (value: V) => void,
) {
  const [isOpen, setOpen] = useState(startsOpen);
  const [query, setQuery] = useState('');
  const [pointed, setPointed] = useState(0);
  const offered = options.filter(({ label }) => label.toLowerCase().includes(query.toLowerCase()));
  const find = useTypeAhead(offered.map(({ label }) => label));

  // Clears the query as well, so all options are offered again and a place in `options` is also
  // one in `offered`.
  const setListOpen = (next: boolean) => {
    setOpen(next);
    setQuery('');
    setPointed(
      within(
        options.findIndex((option) => option.value === value),
        options.length,
      ),
    );
  };
  const choose = (option: SelectOption<V> | undefined) => {
    // Enter in a list that a search has emptied brings no option, and the list stays open.
    if (!option) return;
    setListOpen(false);
    onChange?.(option.value);
  };
  const search = (text: string) => {
    setQuery(text);
    setPointed(0);
  };

  const keys: Record<string, () => void> = {
    ArrowDown: () => setPointed(within(pointed + 1, offered.length)),
    ArrowUp: () => setPointed(within(pointed - 1, offered.length)),
    Home: () => setPointed(0),
    End: () => setPointed(within(offered.length, offered.length)),
    Enter: () => choose(offered[pointed]),
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const isButton = event.currentTarget.tagName === 'BUTTON';
    const found = isButton ? find(event, pointed) : undefined;
    // Compared with undefined, as the first entry is found at 0.
    if (found !== undefined) {
      event.preventDefault();
      // Must come before the next line: opening points at the chosen entry, and the later call
      // wins.
      if (!isOpen) setListOpen(true);
      setPointed(found);
      return;
    }
    // In a closed list only the arrows act here. Enter and the space bar are left to the button,
    // whose click opens it.
    const opens = event.key === 'ArrowDown' || event.key === 'ArrowUp';
    // In the search field the space bar writes a blank.
    const key = event.key === ' ' && isButton ? 'Enter' : event.key;
    const action = isOpen ? keys[key] : opens && (() => setListOpen(true));
    // Enter also ends a word of an input method.
    if (!action || isComposing(event)) return;
    // Without this, Enter on the button would choose and then also click, which opens the list
    // again.
    event.preventDefault();
    action();
  };
  return { isOpen, setListOpen, query, search, offered, pointed, setPointed, choose, onKeyDown };
}
