import { growingPause } from '../../base/growing-pause';
import { BizLogger } from '../../services/biz-logger';
import { GenericErrorWrapper } from '../../session-core';
import type { Skipped } from '../../session-core/room/sequence-buffer';
import type { ChatHistory } from './chat';
import type { RoomStore } from './index';
import type { Visit } from './visit';

/** Ms. */
const PAUSE = { first: 2000, longest: 15_000 };

/** Fetches from the history what was said in messages that nobody told here: newest first, back to the last one heard. */
export async function fetchMissedChat(store: RoomStore, visit: Visit, missed: Skipped): Promise<void> {
  let nextId: ChatHistory['nextId'];
  for (let failures = 0; !visit.isOver;)
    try {
      const page = await store.takeHistory({ nextId, sort: 0 });
      countNews(store, page, missed);
      failures = 0;
      nextId = page.nextId;
      const oldest = page.list.at(-1);
      if (!nextId || !oldest || oldest.sequences <= missed.after) return;
    } catch (error) {
      BizLogger.warn('missed chat: ', GenericErrorWrapper(error).message);
      await visit.pause(growingPause(++failures, PAUSE)).catch(() => {});
    }
}

function countNews(store: RoomStore, { list }: ChatHistory, { after, upTo }: Skipped): void {
  if (!store.appStore.uiStore.chatCollapse) return;
  for (const { sequences, fromUser } of list)
    if (sequences > after && sequences <= upTo && fromUser.userUuid !== store.userUuid)
      store.incrementUnreadMessageCount();
}
