import type { ComponentProps } from 'react';

export interface ChatMessage {
  /** Unique in the list. */
  id: string;
  uid: string | number;
  username: string;
  timestamp: number;
  /** The viewer sent it. */
  isOwn?: boolean;
  content: string;
  /** Number of the sender's role as text. */
  role?: string;
  /** Names it when it is to be sent again. */
  messageId?: string;
  /** Of an own message that hasn't arrived. */
  delivery?: 'sending' | 'failed';
}

export interface ChatPanelProps {
  /** Oldest first. */
  messages?: ChatMessage[];
  /** Students may chat. */
  canChatting?: boolean;
  /** The viewer manages the class. */
  isHost?: boolean;
  /** The viewer reads and can't write. */
  isListener?: boolean;
  chatText?: string;
  /** In full screen the panel floats and can be made small. */
  showCloseIcon?: boolean;
  /** Gets the present value: the owner turns it round. */
  onCanChattingChange?: (canChatting: boolean) => unknown;
  onText?: (text: string) => unknown;
  onSend?: () => unknown;
  onSendAgain?: (messageId: string) => unknown;
  onCollapse?: () => unknown;
  /** The history was scrolled to its top: older messages are wanted. */
  onPullFresh?: () => unknown;
}

export interface ChatProps extends ChatPanelProps, Omit<ComponentProps<'div'>, 'children'> {
  unreadCount?: number;
  /** Shows the round button in place of the panel. */
  collapse?: boolean;
  uid?: string | number;
}
