import { steadyNow } from '../../base/steady-now';
import type { CoursewareRecord } from '../../wire/resources';
import { RoomPhase, type GlobalState, type Room } from '../../whiteboard/types';
import { getResourcePath } from './resource-path';

interface EntryName {
  list: 'grantUsers' | 'materialList' | 'roomScenes';
  /** Of a user, of a file, or of a tab. */
  id: string;
}

/** One entry of a list in the room's global state. Without a value it is removed. */
export interface ListEntry extends EntryName {
  value?: unknown;
}

const EVENT = 'board-lists';

/** Ms. A line that was silent for longer has left the room. */
const MEMORY = 60_000;

/** Ms in which the event of a change has come too. */
const PAUSE = 100;

const idOf = (entry: string | CoursewareRecord): string =>
  typeof entry === 'string' ? entry : entry.resourceUuid;

const isSame = (a: EntryName, b: EntryName): boolean => a.list === b.list && a.id === b.id;

/** A closed tab stays in its list. */
const isThere = (value: unknown): boolean =>
  value !== undefined && (value as { show?: boolean }).show !== false;

function entriesOf(state: GlobalState, list: EntryName['list']): Map<string, unknown> {
  const entries = state[list] ?? [];
  return new Map(
    Array.isArray(entries) ? entries.map((entry) => [idOf(entry), entry]) : Object.entries(entries),
  );
}

function withEntry(state: GlobalState, { list, id, value }: ListEntry): GlobalState {
  const entries = entriesOf(state, list);
  if (value === undefined) entries.delete(id);
  else entries.set(id, value);
  return { ...state, [list]: list === 'roomScenes' ? Object.fromEntries(entries) : [...entries.values()] };
}

/**
 * Changes single entries of the lists that a class shares. The room keeps each list as a whole, so who hasn't heard
 * of a change yet takes it back with his next one. Therefore an event names the entries that were meant: whoever
 * finds his own changed by somebody who didn't mean it writes it again.
 */
export class SharedLists {
  /** What this page wrote last, until somebody else means the same entry. */
  private own: (ListEntry & { until: number })[] = [];
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly room: Room) {
    room.addVennorEventListener(EVENT, ({ payload }) => {
      const { session, meant } = payload as { session: string; meant: EntryName[] };
      if (session === room.session) return;
      this.forget(meant);
      clearTimeout(this.timer);
      this.timer = setTimeout(() => this.writeAgain(), PAUSE);
    });
  }

  /** `more` goes with it: what others may change as they like, such as the page that a tab is on. */
  write(entries: readonly ListEntry[], more: GlobalState = {}): void {
    const { room } = this;
    const next = entries.reduce(withEntry, room.state.globalState);
    const lists = Object.fromEntries(entries.map(({ list }) => [list, next[list]]));
    room.setGlobalState({ ...lists, ...more });
    this.forget(entries);
    const until = steadyNow() + MEMORY;
    this.own.push(...entries.map((entry) => ({ ...entry, until })));
    const meant = entries.map(({ list, id }) => ({ list, id }));
    room.dispatchVennorEvent(EVENT, { session: room.session, meant });
  }

  private forget(names: readonly EntryName[]): void {
    this.own = this.own.filter((entry) => !names.some((name) => isSame(name, entry)));
  }

  private writeAgain(): void {
    const { room } = this;
    if (room.phase === RoomPhase.Reconnecting) this.timer = setTimeout(() => this.writeAgain(), PAUSE);
    if (room.phase !== RoomPhase.Connected || !room.isWritable) return;
    const { globalState, sceneState } = room.state;
    const shown = { list: 'roomScenes', id: getResourcePath(sceneState.contextPath) } as const;
    // Where the class is, somebody has gone on after the tab was closed.
    this.own = this.own.filter(
      (entry) => entry.until > steadyNow() && (isThere(entry.value) || !isSame(entry, shown)),
    );
    const lost = this.own.filter(
      ({ list, id, value }) => isThere(entriesOf(globalState, list).get(id)) !== isThere(value),
    );
    if (lost.length) this.write(lost);
  }
}
