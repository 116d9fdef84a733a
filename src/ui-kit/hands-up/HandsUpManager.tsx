import { type ComponentProps, type CSSProperties, useState } from 'react';
import { Card } from '../base/Card';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { Icon, type IconType } from '../icon/Icon';
import { Popover } from '../popover/Popover';
import type { HandState, HandsUpStudent } from './hands-up-props';
import { type HandsUpAnswer, StudentsHandsUpCard } from './StudentsHandsUpCard';
import { useArrivalFlash } from './useArrivalFlash';

export interface HandsUpManagerProps extends Omit<ComponentProps<'div'>, 'onClick'> {
  /** Students who wait. */
  processUserCount?: number;
  /** Students who are present. */
  onlineUserCount?: number;
  studentList?: HandsUpStudent[];
  state?: HandState;
  /** Milliseconds that the card flashes for a new hand. */
  timeout?: number;
  width?: number;
  height?: number;
  borderRadius?: number;
  unreadCount?: number;
  onClick?: HandsUpAnswer;
}

const LOWERED = { type: 'hands-up-student', color: 'var(--icon-idle)' } as const;

const handOf = (count: number, isOpen: boolean, state: HandState): { type: IconType; color: string } => {
  if (!count) return LOWERED;
  if (isOpen) return { type: 'hands-up', color: 'var(--accent-hover)' };
  return state === 'actived' ? { type: 'hands-up', color: 'var(--accent)' } : LOWERED;
};

/** The teacher's card: how many students raised a hand, and who. */
export function HandsUpManager({
  processUserCount = 0,
  onlineUserCount = 0,
  studentList = [],
  state = 'default',
  timeout = 1500,
  width = 108,
  height = 41,
  borderRadius = 20,
  unreadCount: _unreadCount,
  onClick,
  className,
  ...rest
}: HandsUpManagerProps) {
  const [isOpen, setOpen] = useState(false);
  const isFlashing = useArrivalFlash(processUserCount, timeout);
  const waiting = studentList.filter(({ coVideo }) => !coVideo);
  const hand = handOf(processUserCount, isOpen, state);
  const flashTime = { '--flash-time': `${timeout / 3}ms` } as CSSProperties;
  return (
    <div {...rest} className={classNames('hands-up-manager', className)}>
      <Popover
        visible={isOpen}
        onVisibleChange={setOpen}
        placement="topRight"
        overlayClassName="hands-up-list"
        content={waiting.length > 0 && <StudentsHandsUpCard students={waiting} onClick={onClick} />}
      >
        <Card
          {...{ width, height, borderRadius }}
          role="button"
          tabIndex={0}
          aria-label={`${transI18n('hands_up')} ${processUserCount} / ${onlineUserCount}`}
          aria-expanded={isOpen}
          className={classNames(
            'hands-up-card',
            processUserCount > 0 && 'hands-up-card-waiting',
            isFlashing && 'hands-up-flash',
          )}
          style={flashTime}
        >
          <Icon
            type={isFlashing ? 'hands-up' : hand.type}
            size={28}
            color={isFlashing ? 'inherit' : hand.color}
          />
          <span className="hands-up-count">
            {processUserCount} / {onlineUserCount}
          </span>
        </Card>
      </Popover>
    </div>
  );
}
