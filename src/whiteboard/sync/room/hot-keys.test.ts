/*
 * Checks which command a hot key table finds for the same key going down and going up, on a Mac
 * and elsewhere.
 */
import { expect, it } from 'vitest';
import { DefaultHotKeys, HotKeyTable, KeyboardKind, type HotKeyCommand } from './hot-keys';

const { KeyDown, KeyUp } = KeyboardKind;
/**
 * The defaults hold no key that acts on release alone, so one is added.
 */
const KEYS = { ...DefaultHotKeys, changeToHand: { key: 'h', kind: KeyUp } };

it.each<[event: Partial<KeyboardEvent>, isMac: boolean, down?: HotKeyCommand, up?: HotKeyCommand]>([
  [{ key: 'z', ctrlKey: true }, false, 'undo'],
  [{ key: 'z', ctrlKey: true }, true],
  [{ key: 'Z', metaKey: true, shiftKey: true }, true, 'redo'],
  [{ key: 'h' }, false, undefined, 'changeToHand'],
  [{ key: 'Shift' }, false, 'lock', 'lock'],
])('finds the commands of %j (Mac: %s) going down and up', (pressed, isMac, down, up) => {
  // Modifiers are compared strictly with booleans: left undefined, a plain "h" would match
  // nothing.
  const event = { ctrlKey: false, metaKey: false, shiftKey: false, ...pressed } as KeyboardEvent;
  const table = new HotKeyTable(KEYS, isMac);
  expect([table.commandOf(event, KeyDown), table.commandOf(event, KeyUp)]).toEqual([down, up]);
});
