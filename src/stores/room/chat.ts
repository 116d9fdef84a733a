import { actionBound, makeObservable, observable } from 'mobx';
import { v4 as uuid } from 'uuid';
import { BizLogger } from '../../services/biz-logger';
import { eduSDKApi, type SentChat } from '../../services/edu-sdk-api';
import {
  EduLogger,
  EduRoleType,
  EduRoleTypeEnum,
  type GenericError,
  GenericErrorWrapper,
} from '../../session-core';
import type { EduTextMessage } from '../../session-core/room/records';
import type { AppStore } from '../root/app-store';
import { fireErrorToast } from '../ui/error-toast';
import { ChatList, type ChatMessageInfo, type ChatRecord } from './chat-list';
import { RoomValues } from './values';

export interface HistoryEntry {
  message: string;
  sendTime: number;
  sequences: number;
  messageId: string;
  fromUser: { userUuid: string; userName: string; role: string };
}

/** One page of the chat's history; `nextId` leads to the next one. */
export interface ChatHistory {
  list: HistoryEntry[];
  nextId?: number | string;
}

export interface HistoryPage {
  nextId?: number | string;
  /** 0 newest first, 1 oldest first. */
  sort: 0 | 1;
}

const OLDEST_FIRST = 1;

const ROLE_NUMBERS = new Map<string | undefined, EduRoleTypeEnum>([
  ['invisible', EduRoleTypeEnum.invisible],
  ['assistant', EduRoleTypeEnum.assistant],
  ['teacher', EduRoleTypeEnum.teacher],
  [EduRoleType.teacher, EduRoleTypeEnum.teacher],
]);

const getRoleEnumValue = (role?: string): EduRoleTypeEnum =>
  ROLE_NUMBERS.get(role) ?? EduRoleTypeEnum.student;

/** The room's chat. */
export abstract class ClassChat extends RoomValues {
  readonly chatList = new ChatList();
  /** None until it was heard for the first time: only changes are news. */
  isStudentChatAllowed?: boolean;

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      isStudentChatAllowed: observable,
      chatIsBanned: actionBound,
      addChatMessage: actionBound,
      setMessageList: actionBound,
      sendMessage: actionBound,
      takeHistory: actionBound,
      say: actionBound,
      sayAgain: actionBound,
      getHistoryChatMessage: actionBound,
      resetUnreadMessageCount: actionBound,
      incrementUnreadMessageCount: actionBound,
    });
  }

  get roomChatMessages(): ChatRecord[] {
    return this.chatList.records;
  }

  get chatMessageList(): ChatMessageInfo[] {
    return this.chatList.shown;
  }

  get unreadMessageCount(): number {
    return this.chatList.unreadCount;
  }

  chatIsBanned(allowed: boolean): void {
    if (!this.joined) return;
    const before = this.isStudentChatAllowed;
    if (before !== undefined && before !== allowed)
      this.appStore.uiStore.fireToast(before ? 'toast.chat_enable' : 'toast.chat_disable');
    this.isStudentChatAllowed = allowed;
  }

  addChatMessage(record: ChatRecord): void {
    this.chatList.add(record);
  }

  setMessageList(records: ChatRecord[]): void {
    this.chatList.replace(records);
  }

  resetUnreadMessageCount(): void {
    this.chatList.markRead();
  }

  incrementUnreadMessageCount(): void {
    this.chatList.countUnread();
  }

  /** Shows the text at once, as being sent. Resolves when it has arrived, or is marked as failed. */
  async say(text: string): Promise<void> {
    const record: ChatRecord = { ...this.shownRecord(text), messageId: uuid(), delivery: 'sending' };
    this.addChatMessage(record);
    await this.deliver(record);
  }

  /** For a message that failed. The service knows it by its id, should it have come through after all. */
  async sayAgain(messageId: string): Promise<void> {
    const failed = this.roomChatMessages.find((record) => record.messageId === messageId);
    if (failed?.delivery !== 'failed') return;
    const record: ChatRecord = { ...failed, ts: Date.now(), delivery: 'sending' };
    this.chatList.settle(messageId, record);
    await this.deliver(record);
  }

  /** For screens that keep a list of their own. A failure shows a toast and rejects. */
  async sendMessage(text: string): Promise<ChatRecord> {
    const record = this.ownRecord(text);
    try {
      const { message, messageId } = await this.post({ message: text });
      return { ...record, text: message, messageId };
    } catch (cause) {
      throw this.tellUnsent(cause);
    }
  }

  /** Adds what the list lacks of a page; resolves with nothing after a failure, which shows a toast. */
  async getHistoryChatMessage(page: HistoryPage): Promise<ChatHistory | undefined> {
    try {
      return await this.takeHistory(page);
    } catch (cause) {
      const reason = GenericErrorWrapper(cause);
      this.appStore.uiStore.fireToast('toast.failed_to_send_chat', { reason });
      BizLogger.warn(reason);
      return undefined;
    }
  }

  /** For callers that try again: a failure is their business, not the user's. */
  async takeHistory(page: HistoryPage): Promise<ChatHistory> {
    const { roomUuid, userUuid } = this.roomInfo;
    const reply = await eduSDKApi.getHistoryChatMessage<ChatHistory>({ roomUuid, userUuid, data: page });
    const records = reply.list.map((entry) => this.fromHistory(entry));
    this.chatList.takePage(page.sort === OLDEST_FIRST ? records : records.toReversed());
    return reply;
  }

  /** Somebody else wrote. */
  takeChatMessage({ fromUser, message, messageId, timestamp }: EduTextMessage): void {
    EduLogger.info('room-chat-message', messageId);
    this.chatList.take({
      id: fromUser.userUuid ?? '',
      ts: timestamp,
      text: message,
      account: fromUser.userName,
      messageId,
      role: String(getRoleEnumValue(fromUser.role)),
      isOwn: false,
    });
    if (this.appStore.uiStore.chatCollapse) this.incrementUnreadMessageCount();
  }

  /** The room was told what the local user wrote, and in which order. Its answer to him may be late, or lost. */
  takeOwnMessage({ message: text, messageId, timestamp: arrivedAt }: EduTextMessage): void {
    const known = this.roomChatMessages.find((record) => record.messageId === messageId);
    const isFromHistory = known && !known.delivery && !known.arrivedAt;
    if (isFromHistory) return;
    if (known) this.chatList.settle(messageId, { ...known, text, delivery: undefined, arrivedAt });
    else this.chatList.take({ ...this.shownRecord(text), ts: arrivedAt, messageId, arrivedAt });
  }

  private ownRecord(text: string): ChatRecord {
    const { userUuid: id, userName } = this.roomInfo;
    return { id, ts: Date.now(), text, account: userName, sender: true, fromRoomName: userName };
  }

  private shownRecord(text: string): ChatRecord {
    return { ...this.ownRecord(text), role: String(this.roomInfo.userRole) };
  }

  private async deliver({ delivery: _sending, ...record }: ChatRecord): Promise<void> {
    const { messageId = '', text } = record;
    try {
      const sent = await this.post({ message: text, messageId });
      const arrived = { ...record, text: sent.message, messageId: sent.messageId, arrivedAt: sent.ts };
      if (this.chatList.isPending(messageId)) this.chatList.settle(messageId, arrived);
    } catch (cause) {
      // The room has told it already: only the answer was lost.
      if (!this.chatList.isPending(messageId)) return;
      this.chatList.settle(messageId, { ...record, delivery: 'failed' });
      this.tellUnsent(cause);
    }
  }

  private post(data: { message: string; messageId?: string }): Promise<SentChat> {
    const { roomUuid, userUuid } = this.roomInfo;
    return eduSDKApi.sendChat({ roomUuid, userUuid, data: { ...data, type: 1 } });
  }

  private tellUnsent(cause: unknown): GenericError {
    const error = GenericErrorWrapper(cause);
    const { uiStore } = this.appStore;
    // Only the service gives codes.
    if (error.errCode) fireErrorToast(uiStore, error);
    else uiStore.fireToast('toast.failed_to_send_chat');
    BizLogger.warn(error);
    return error;
  }

  private fromHistory({ fromUser, message, sendTime, sequences, messageId }: HistoryEntry): ChatRecord {
    const { userUuid, userName, role } = fromUser;
    return {
      id: sequences,
      ts: sendTime,
      text: message,
      account: userName,
      messageId,
      sender: userUuid === this.userUuid,
      // The panel knows assistants by their number.
      role: role === 'assistant' ? String(EduRoleTypeEnum.assistant) : role,
      fromRoomUuid: userUuid,
      userName,
    };
  }
}
