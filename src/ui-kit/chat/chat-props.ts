import type { ComponentProps } from 'react';
import type { ChatMessageInfo } from '../../stores/contract/records';

export interface ChatPanelProps {
  /** Oldest first. */
  messages?: ChatMessageInfo[];
  /** Students may chat. */
  canChatting?: boolean;
  /** The viewer manages the class. */
  isHost?: boolean;
  chatText?: string;
  /** In full screen the panel floats and can be made small. */
  showCloseIcon?: boolean;
  /** Gets the present value: the owner turns it round. */
  onCanChattingChange?: (canChatting: boolean) => unknown;
  onText?: (text: string) => unknown;
  onSend?: () => unknown;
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
