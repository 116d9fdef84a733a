import path from 'node:path';
import type { BoardClientMessage, Json } from '../../src/wire/board';
import { readIfThere, replaceFile } from '../data-folder';

export type Action = Extract<BoardClientMessage, { t: 'act' | 'evt' }>;

/** Somebody at a whiteboard, as his class knows him. */
export interface Visitor {
  userId: string;
  /** None at a board without a class. */
  userName?: string;
  /** A teacher or an assistant. */
  isStaff: boolean;
  isPresent(): boolean;
}

/** Operations of the model that touch their author's own member alone. Every page makes them as it joins. */
const OWN_AFFAIRS = new Set([
  'setMemberState',
  'setMemberStateWithCommitter',
  'setViewState',
  'setEnableExecute',
  'cancelPencilPainting',
]);

/** Of their arguments, as text. */
const MAX_OWN_LENGTH = 1000;

const isRecord = (value: Json | undefined): value is Record<string, Json> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** The first argument as the model will read it: a record may travel inside `{$: 1, v}`. */
function recordIn({ p: [first] }: Action): Record<string, Json> {
  const record = isRecord(first) && Object.hasOwn(first, '$') ? first.v : first;
  return isRecord(record) ? record : {};
}

const calls = (action: Action, operation: string): boolean => action.t === 'act' && action.m === operation;

const grantsIn = (action: Action): Json | undefined =>
  calls(action, 'setGlobalState') ? recordIn(action).grantUsers : undefined;

/** Beside the list itself, pages keep there whose word on each user was the last. */
const isAboutGrants = (action: Action): boolean =>
  calls(action, 'setGlobalState') &&
  Object.keys(recordIn(action)).some((key) => key.startsWith('grantUsers'));

/** It moves everybody's camera. */
const broadcasts = (action: Action): boolean =>
  calls(action, 'setViewState') && recordIn(action).mode === 'broadcaster';

/** It says where the drawing that follows belongs, and must not be lost before it. */
const namesPage = (action: Action): boolean =>
  calls(action, 'setViewState') && recordIn(action).page !== undefined;

const isForAnybody = (action: Action): boolean =>
  action.t === 'act' &&
  OWN_AFFAIRS.has(action.m) &&
  !broadcasts(action) &&
  JSON.stringify(action.p).length <= MAX_OWN_LENGTH;

export const isOwnAffair = (action: Action): boolean => isForAnybody(action) && !namesPage(action);

/** Who may change one whiteboard: the staff, and whom they have written into its `grantUsers`. */
export class BoardRights {
  private readonly file: string;
  private granted: Json[];
  private readonly onceGranted = new Set<Json>();

  constructor(folder: string) {
    this.file = path.join(folder, 'granted.json');
    this.granted = JSON.parse(String(readIfThere(this.file) ?? '[]')) as Json[];
  }

  hasPen({ isStaff, userId }: Visitor): boolean {
    return isStaff || this.granted.includes(userId);
  }

  allows(visitor: Visitor, action: Action): boolean {
    if (visitor.isStaff) return true;
    // It ends a stroke when the permission ends, but also shows its author's pointer to everybody.
    if (calls(action, 'cancelPencilPainting') && !this.onceGranted.has(visitor.userId))
      return this.hasPen(visitor);
    // Who gets the pen back at this moment would else draw on the page before.
    if (isForAnybody(action)) return true;
    return this.hasPen(visitor) && !isAboutGrants(action) && !broadcasts(action);
  }

  /** For each action that is logged with its effect. */
  follow(action: Action): void {
    const grants = grantsIn(action);
    if (grants === undefined) return;
    for (const user of this.granted) this.onceGranted.add(user);
    this.granted = Array.isArray(grants) ? grants : [];
    replaceFile(this.file, JSON.stringify(this.granted));
  }
}
