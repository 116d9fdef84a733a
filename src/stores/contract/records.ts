import type { ComponentType } from 'react';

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
}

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

export interface LiveClassStatus {
  classState: 'default' | 'pre-class' | 'in-class' | 'end-class';
  /** In ms. */
  duration: number;
}

export interface NavigationState {
  cpuUsage: number;
  isStarted: boolean;
  title: string;
  signalQuality: string;
  networkQuality: string;
  /** In ms. */
  networkLatency: number;
  /** In per cent. */
  packetLostRate: number;
  isNative: boolean;
}

/** One row of the roster. */
export interface RosterUserInfo {
  name: string;
  uid: string;
  onlineState: true;
  onPodium: boolean;
  micDevice: boolean;
  cameraDevice: boolean;
  cameraEnabled: boolean;
  micEnabled: boolean;
  whiteboardGranted: boolean;
  canCoVideo?: boolean;
  canGrantBoard: boolean;
  stars: number;
  /** The local user may not use the row's controls. */
  disabled: boolean;
}

/** A student who raised a hand (`coVideo` false) or stands on the podium. */
export interface CoVideoUser {
  userUuid: string;
  userName: string;
  coVideo: boolean;
}

export type RoleName = 'teacher' | 'student' | 'assistant' | 'invisible';

/** "forbidden": on the podium already. */
export type HandsUpState = 'default' | 'actived' | 'forbidden';

export type ToastType = 'success' | 'warning' | 'error';

export interface ToastEntry {
  id: string;
  desc: string;
  type: ToastType;
}

/** What every dialog gets besides its own props; it closes itself by this id. */
export interface DialogIdentity {
  id: string;
}

export interface DialogEntry {
  id: string;
  /** Draw it with `props` and the entry's `id`. */
  component: ComponentType<DialogIdentity>;
  props?: object;
}

type DialogProps<P> = Omit<P, 'id'> & Partial<DialogIdentity>;

/** `props.id` names the dialog; without it the store makes an id. */
export type AddDialog = <P extends DialogIdentity>(
  component: ComponentType<P>,
  ...props: object extends Omit<P, 'id'> ? [props?: DialogProps<P>] : [props: DialogProps<P>]
) => string;
