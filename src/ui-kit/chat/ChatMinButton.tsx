/*
 * Draws the round button that stands for the collapsed chat, with a badge for unread messages.
 */
import { IconButton } from '../base/IconButton';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';

/** More unread messages than this aren't counted out. */
const MOST = 99;

interface ChatMinButtonProps {
  unreadCount: number;
  onCollapse?: () => unknown;
}

export function ChatMinButton({ unreadCount, onCollapse }: ChatMinButtonProps) {
  // 0 gives an empty string and no badge, 99 gives 99, and 100 gives "99+".
  const badge = unreadCount > MOST ? `${MOST}+` : unreadCount || '';
  const label = transI18n('message');
  // The count is part of the button's aria-label, so the badge itself is hidden from screen
  // readers.
  return (
    <>
      <IconButton
        icon={<Icon type="chat" size={28} />}
        label={label}
        aria-label={`${label} ${badge}`.trim()}
        aria-expanded={false}
        placement="top"
        onClick={() => onCollapse?.()}
      />
      {badge && (
        <span className="chat-badge" aria-hidden>
          {badge}
        </span>
      )}
    </>
  );
}
