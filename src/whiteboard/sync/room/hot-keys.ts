import { ApplianceNames } from '../model/appliances/appliance-names';

export enum KeyboardKind {
  KeyDown = 'keydown',
  KeyUp = 'keyup',
}

export interface HotKey {
  key: string;
  /** Control, or command on a Mac. */
  withCommand?: boolean;
  withShift?: boolean;
  /** When the command runs: by default as the key goes down. "lock" lasts from down to up. */
  kind?: KeyboardKind;
}

const HOT_KEY_COMMANDS = [
  'duplicate',
  'copy',
  'paste',
  'undo',
  'redo',
  'delete',
  'lock',
  'changeToSelector',
  'changeToClick',
  'changeToLaserPointer',
  'changeToPencil',
  'changeToRectangle',
  'changeToEllipse',
  'changeToEraser',
  'changeToText',
  'changeToStraight',
  'changeToArrow',
  'changeToHand',
] as const;
export type HotKeyCommand = (typeof HOT_KEY_COMMANDS)[number];
export type HotKeys = Partial<Record<HotKeyCommand, HotKey | readonly HotKey[]>>;

export const TOOL_COMMANDS: Partial<Record<HotKeyCommand, ApplianceNames>> = {
  changeToSelector: ApplianceNames.selector,
  changeToClick: ApplianceNames.clicker,
  changeToLaserPointer: ApplianceNames.laserPointer,
  changeToPencil: ApplianceNames.pencil,
  changeToRectangle: ApplianceNames.rectangle,
  changeToEllipse: ApplianceNames.ellipse,
  changeToEraser: ApplianceNames.eraser,
  changeToText: ApplianceNames.text,
  changeToStraight: ApplianceNames.straight,
  changeToArrow: ApplianceNames.arrow,
  changeToHand: ApplianceNames.hand,
};

const withCommand = (key: string): HotKey => ({ key, withCommand: true });

/** Single letters would take keys away from the page around the board, so tools have none by default. */
export const DefaultHotKeys: HotKeys = Object.freeze({
  duplicate: withCommand('d'),
  copy: withCommand('c'),
  paste: withCommand('v'),
  undo: withCommand('z'),
  redo: [withCommand('y'), { key: 'z', withCommand: true, withShift: true }],
  delete: [{ key: 'Delete' }, { key: 'Backspace' }],
  // Held, it keeps the proportions of what is drawn or resized.
  lock: { key: 'Shift' },
});

const isMacPage = (): boolean => /Mac|iP(hone|ad)/.test(globalThis.navigator?.userAgent ?? '');

/** Finds the command of a key. */
export class HotKeyTable {
  constructor(
    private readonly hotKeys: HotKeys = DefaultHotKeys,
    private readonly isMac = isMacPage(),
  ) {}

  commandOf(event: KeyboardEvent, eventKind: KeyboardKind): HotKeyCommand | undefined {
    return HOT_KEY_COMMANDS.find((command) =>
      ([this.hotKeys[command] ?? []].flat() as HotKey[]).some(
        ({ kind = KeyboardKind.KeyDown, ...hotKey }) =>
          (kind === eventKind || command === 'lock') && this.isPressed(hotKey, event),
      ),
    );
  }

  /** Who draws doesn't mean the texts of the page around the board. */
  marksPage(event: KeyboardEvent): boolean {
    return this.isPressed({ key: 'a', withCommand: true }, event);
  }

  private isPressed(
    { key, withCommand: command = false, withShift = false }: HotKey,
    event: KeyboardEvent,
  ): boolean {
    if (key === 'Shift') return event.key === key;
    const isCommand = this.isMac ? event.metaKey : event.ctrlKey;
    return (
      event.key.toLowerCase() === key.toLowerCase() && isCommand === command && event.shiftKey === withShift
    );
  }
}

/** The field of a text on the board is read-only unless somebody types there. */
const isField = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement &&
  !(target as Partial<HTMLTextAreaElement>).readOnly &&
  (target.isContentEditable || /^(input|textarea|select)$/i.test(target.tagName));

/** Keys in a field belong to the field, and who has marked a text on the page copies that. */
export const isForPage = ({ target }: KeyboardEvent, command: HotKeyCommand | undefined): boolean =>
  isField(target) || (command === 'copy' && getSelection()?.isCollapsed === false);
