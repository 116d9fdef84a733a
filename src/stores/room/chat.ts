import { actionBound, computed, makeObservable, observable } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { EduLogger, EduRoleTypeEnum, GenericErrorWrapper } from '../../session-core';
import type { EduTextMessage } from '../../session-core/room/records';
import type { ChatHistory, ChatMessageInfo, ChatRecord, HistoryEntry, HistoryPage } from '../contract';
import type { AppStore } from '../root/app-store';
import { ClassClock } from './clock';

const ROLE_NUMBERS = new Map<string | undefined, EduRoleTypeEnum>([
  ['invisible', EduRoleTypeEnum.invisible],
  ['assistant', EduRoleTypeEnum.assistant],
  ['teacher', EduRoleTypeEnum.teacher],
]);

const getRoleEnumValue = (role?: string): EduRoleTypeEnum =>
  ROLE_NUMBERS.get(role) ?? EduRoleTypeEnum.student;

const asShown = (record: ChatRecord, index: number): ChatMessageInfo => ({
  id: `${record.id}${record.ts}${index}`,
  uid: record.id,
  username: String(record.account),
  timestamp: record.ts,
  isOwn: record.sender,
  content: record.text,
  role: record.role,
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
  const known = new Map(list.map((record) => [record.messageId, record]));
  const merged = page.map((record) => known.get(record.messageId) ?? record);
  return list.filter((record) => !isInPage(record)).toSpliced(place, 0, ...merged);
}

/** The room's chat. Own messages come into the list by the screens, which add what was sent. */
export abstract class ClassChat extends ClassClock {
  readonly roomChatMessages = observable.array<ChatRecord>([], { deep: false });
  /** Messages that came while the panel was closed. */
  unreadMessageCount = 0;
  /** None until it was heard for the first time: only changes are news. */
  isStudentChatAllowed?: boolean;

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      unreadMessageCount: observable,
      isStudentChatAllowed: observable,
      chatMessageList: computed,
      chatIsBanned: actionBound,
      addChatMessage: actionBound,
      setMessageList: actionBound,
      sendMessage: actionBound,
      getHistoryChatMessage: actionBound,
      resetUnreadMessageCount: actionBound,
      incrementUnreadMessageCount: actionBound,
    });
  }

  /** A message that was sent here may come back with the history. */
  get chatMessageList(): ChatMessageInfo[] {
    const firsts = new Map<string | undefined, ChatRecord>();
    for (const record of this.roomChatMessages)
      if (!firsts.has(record.messageId)) firsts.set(record.messageId, record);
    return [...firsts.values()].map(asShown);
  }

  chatIsBanned(allowed: boolean): void {
    if (!this.joined) return;
    const before = this.isStudentChatAllowed;
    if (before !== undefined && before !== allowed)
      this.appStore.uiStore.fireToast(before ? 'toast.chat_enable' : 'toast.chat_disable');
    this.isStudentChatAllowed = allowed;
  }

  addChatMessage(record: ChatRecord): void {
    this.roomChatMessages.push(record);
  }

  setMessageList(records: ChatRecord[]): void {
    this.roomChatMessages.replace(records);
  }

  resetUnreadMessageCount(): void {
    this.unreadMessageCount = 0;
  }

  incrementUnreadMessageCount(): void {
    this.unreadMessageCount += 1;
  }

  async sendMessage(text: string): Promise<ChatRecord> {
    const { roomUuid, userUuid, userName } = this.roomInfo;
    const ts = Date.now();
    try {
      const sent = await eduSDKApi.sendChat({ roomUuid, userUuid, data: { message: text, type: 1 } });
      const { message, messageId } = sent;
      const sender = { id: userUuid, account: userName, sender: true, fromRoomName: userName };
      return { ...sender, ts, text: message, messageId };
    } catch (cause) {
      const error = GenericErrorWrapper(cause);
      this.appStore.uiStore.fireToast('toast.failed_to_send_chat');
      BizLogger.warn(error);
      throw error;
    }
  }

  async getHistoryChatMessage(page: HistoryPage): Promise<ChatHistory | undefined> {
    const { roomUuid, userUuid } = this.roomInfo;
    try {
      const reply = await eduSDKApi.getHistoryChatMessage<ChatHistory>({ roomUuid, userUuid, data: page });
      const records = reply.list.map((entry) => this.fromHistory(entry));
      this.setMessageList(withPage(this.roomChatMessages.slice(), records.toReversed()));
      return reply;
    } catch (cause) {
      const reason = GenericErrorWrapper(cause);
      this.appStore.uiStore.fireToast('toast.failed_to_send_chat', { reason });
      BizLogger.warn(reason);
      return undefined;
    }
  }

  /** Somebody else wrote. */
  takeChatMessage({ fromUser, message, messageId, timestamp }: EduTextMessage): void {
    EduLogger.info('room-chat-message', messageId);
    this.addChatMessage({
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

  protected forgetChat(): void {
    this.roomChatMessages.clear();
    this.unreadMessageCount = 0;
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
