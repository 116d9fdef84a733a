import { action, computed, makeObservable, observable } from 'mobx';

/** One message of the room's chat as the room store keeps it, whatever way it came. */
export interface ChatRecord {
  id: string | number;
  /** In ms. */
  ts: number;
  text: string;
  /** Name of the sender. */
  account?: string;
  messageId?: string;
  /** The local user sent it. */
  sender?: boolean;
  /** Number of the sender's role as text. */
  role?: string;
  isOwn?: boolean;
  fromRoomName?: string;
  fromRoomUuid?: string;
  userName?: string;
  /** Of an own message that the service hasn't confirmed. */
  delivery?: 'sending' | 'failed';
  /** Of an own message: when the service had it, by its own clock. */
  arrivedAt?: number;
}

/** The same message as the chat panel shows it. */
export interface ChatMessageInfo {
  id: string;
  uid: string | number;
  username: string;
  timestamp: number;
  isOwn?: boolean;
  content: string;
  role?: string;
  messageId?: string;
  delivery?: ChatRecord['delivery'];
}

const asShown = (record: ChatRecord, index: number): ChatMessageInfo => ({
  id: `${record.id}${record.ts}${index}`,
  uid: record.id,
  username: String(record.account),
  timestamp: record.ts,
  isOwn: record.sender,
  content: record.text,
  role: record.role,
  messageId: record.messageId,
  delivery: record.delivery,
});

/** The list with a page of the history in its place. The page is in the order of sending, and may overlap it. */
function withPage(list: ChatRecord[], page: ChatRecord[]): ChatRecord[] {
  const [oldest] = page;
  if (!oldest) return list;
  const ids = new Set(page.map(({ messageId }) => messageId));
  const isInPage = ({ messageId }: ChatRecord) => ids.has(messageId);
  // The time of an own message may be that of the local clock.
  const isOlder = ({ sender, ts }: ChatRecord) => !sender && ts < oldest.ts;
  const place = list.some(isInPage) ? list.findIndex(isInPage) : list.findLastIndex(isOlder) + 1;
  const known = new Map(list.flatMap((record) => (record.delivery ? [] : [[record.messageId, record]])));
  const merged = page.map((record) => known.get(record.messageId) ?? record);
  return list.filter((record) => !isInPage(record)).toSpliced(place, 0, ...merged);
}

/**
 * Where something said at that time stands. Own messages are shown before the others' words that the service had
 * earlier have come; those still go above them.
 */
function placeOf(records: ChatRecord[], time: number): number {
  const isLater = ({ delivery, arrivedAt = 0 }: ChatRecord) => delivery === 'sending' || arrivedAt > time;
  return records.findLastIndex((record) => !isLater(record)) + 1;
}

/** What was said in the room, in the order of sending, and how much of it the user hasn't seen. */
export class ChatList {
  readonly records = observable.array<ChatRecord>([], { deep: false });
  /** Messages that came while the panel was closed. */
  unreadCount = 0;

  constructor() {
    makeObservable(this, {
      unreadCount: observable,
      shown: computed,
      add: action,
      take: action,
      settle: action,
      replace: action,
      takePage: action,
      countUnread: action,
      markRead: action,
      clear: action,
    });
  }

  /** Each message once: one that was sent here may come back with the history. */
  get shown(): ChatMessageInfo[] {
    const firsts = new Map<string | undefined, ChatRecord>();
    for (const record of this.records)
      if (!firsts.has(record.messageId)) firsts.set(record.messageId, record);
    return [...firsts.values()].map(asShown);
  }

  add(record: ChatRecord): void {
    this.records.push(record);
  }

  /** Somebody else wrote it. */
  take(record: ChatRecord): void {
    this.records.splice(placeOf(this.records, record.ts), 0, record);
  }

  isPending(messageId: string): boolean {
    return this.records.some((record) => record.messageId === messageId && record.delivery);
  }

  /** What became of an own message: it has arrived, or failed, or is on its way again. */
  settle(messageId: string, settled: ChatRecord): void {
    const index = this.records.findIndex((record) => record.messageId === messageId);
    // The list was cleared.
    if (index < 0) return;
    const others = this.records.slice().toSpliced(index, 1);
    const places = {
      sending: others.length,
      failed: index,
      arrived: placeOf(others, settled.arrivedAt ?? Infinity),
    };
    this.replace(others.toSpliced(places[settled.delivery ?? 'arrived'], 0, settled));
  }

  replace(records: ChatRecord[]): void {
    this.records.replace(records);
  }

  /** A page of the history, oldest first. */
  takePage(page: ChatRecord[]): void {
    this.replace(withPage(this.records.slice(), page));
  }

  countUnread(): void {
    this.unreadCount += 1;
  }

  markRead(): void {
    this.unreadCount = 0;
  }

  clear(): void {
    this.records.clear();
    this.markRead();
  }
}
