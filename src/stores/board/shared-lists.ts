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

/** Ms. A line that was silent for longer has left the room. */
const MEMORY = 60_000;

const idOf = (entry: string | CoursewareRecord): string =>
  typeof entry === 'string' ? entry : entry.resourceUuid;

/** Under this key the global state says who meant the entry last. */
const keyOf = ({ list, id }: EntryName): string => `${list}/${id}`;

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
 * of a change yet takes it back with his next one. Therefore each change also says whose it is, entry by entry: whoever
 * finds an entry changed that is still his writes it again.
 */
export class SharedLists {
  /** What this page wrote last. */
  private own: (ListEntry & { until: number })[] = [];
  private readonly author: string;

  constructor(private readonly room: Room) {
    this.author = room.session!;
  }

  /** `more` goes with it: what others may change as they like, such as the page that a tab is on. */
  write(entries: readonly ListEntry[], more: GlobalState = {}): void {
    const { room, author } = this;
    const next = entries.reduce(withEntry, room.state.globalState);
    const changes = entries.flatMap((entry) => [
      [entry.list, next[entry.list]],
      [keyOf(entry), author],
    ]);
    room.setGlobalState({ ...(Object.fromEntries(changes) as GlobalState), ...more });
    const keys = new Set(entries.map(keyOf));
    const until = steadyNow() + MEMORY;
    this.own = this.own
      .filter((entry) => !keys.has(keyOf(entry)))
      .concat(entries.map((entry) => ({ ...entry, until })));
  }

  /** To be called whenever the room has told something new. */
  writeAgain(): void {
    const { own, room, author } = this;
    if (!own.length || room.phase !== RoomPhase.Connected || !room.isWritable) return;
    const { globalState, sceneState } = room.state;
    const shown = keyOf({ list: 'roomScenes', id: getResourcePath(sceneState.contextPath) });
    this.own = own.filter(
      (entry) =>
        entry.until > steadyNow() &&
        globalState[keyOf(entry)] === author &&
        // Where the class is, somebody has gone on after the tab was closed.
        (isThere(entry.value) || keyOf(entry) !== shown),
    );
    const lost = this.own.filter(
      ({ list, id, value }) => isThere(entriesOf(globalState, list).get(id)) !== isThere(value),
    );
    if (lost.length) this.write(lost);
  }
}
