import { growingPause } from '../../base/growing-pause';
import { BizLogger } from '../../services/biz-logger';
import { GenericErrorWrapper } from '../../session-core';
import type { ChatHistory } from './chat';
import type { RoomStore } from './index';
import type { Visit } from './visit';

/** Ms. */
const PAUSE = { first: 2000, longest: 15_000 };

/**
 * Fetches from the history what nobody told here: newest first, back to where the list goes on. Without a list
 * the newest page will do; older ones come when the user looks for them.
 */
export async function fetchMissedChat(store: RoomStore, visit: Visit): Promise<void> {
  const known = new Set(store.roomChatMessages.map(({ messageId }) => messageId));
  let nextId: ChatHistory['nextId'];
  for (let failures = 0; !visit.isOver;)
    try {
      const page = await store.takeHistory({ nextId, sort: 0 });
      const oldest = page.list.at(-1);
      failures = 0;
      nextId = page.nextId;
      if (!nextId || !known.size || known.has(oldest?.messageId)) return;
    } catch (error) {
      BizLogger.warn('missed chat: ', GenericErrorWrapper(error).message);
      await visit.pause(growingPause(++failures, PAUSE)).catch(() => {});
    }
}
