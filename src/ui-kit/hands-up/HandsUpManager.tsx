import { type ComponentProps, type CSSProperties, type PointerEvent, useRef, useState } from 'react';
import { Card } from '../base/Card';
import { classNames } from '../class-names';
import { useWatch } from '../hooks/useWatch';
import { transI18n } from '../i18n/translator';
import { Icon, type IconType } from '../icon/Icon';
import { isTouch } from '../popover/Layer';
import { Popover, type PopoverProps } from '../popover/Popover';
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

/**
 * The open state of the list. When a hand goes, the list shrinks away from the pointer. It stays nevertheless, for the
 * next answer, until no hand is up or the user presses elsewhere.
 */
function useLastingList(waiting: number, onClick?: HandsUpAnswer) {
  const [isOpen, setOpen] = useState(false);
  const [isPinned, setPinned] = useState(false);
  const card = useRef<HTMLDivElement>(null);
  // ":hover" would also be true long after a tap.
  const isMouseOnCard = useRef(false);
  const changeOpen = (open: boolean) => {
    setOpen(open);
    setPinned(false);
  };
  useWatch(waiting, (before = 0) => {
    if (!waiting) changeOpen(isOpen && isMouseOnCard.current);
    else if (isOpen && waiting < before) setPinned(true);
  });
  const answer: HandsUpAnswer = (...given) => {
    setPinned(true);
    // The button goes with its hand, and the focus would go with it.
    card.current?.focus({ preventScroll: true });
    return onClick?.(...given);
  };
  const trigger: PopoverProps['trigger'] = isPinned ? 'click' : 'hover';
  const popover = {
    visible: isOpen,
    onVisibleChange: changeOpen,
    trigger,
    onPointerEnter: (event: PointerEvent) => (isMouseOnCard.current = !isTouch(event)),
    onPointerLeave: () => (isMouseOnCard.current = false),
  };
  return { isOpen, card, popover, answer };
}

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
  const isFlashing = useArrivalFlash(processUserCount, timeout);
  const waiting = studentList.filter(({ coVideo }) => !coVideo);
  const { isOpen, card, popover, answer } = useLastingList(waiting.length, onClick);
  const hand = handOf(processUserCount, isOpen, state);
  const flashTime = { '--flash-time': `${timeout / 3}ms` } as CSSProperties;
  return (
    <div {...rest} className={classNames('hands-up-manager', className)}>
      <Popover
        {...popover}
        placement="topRight"
        overlayClassName="hands-up-list"
        content={waiting.length > 0 && <StudentsHandsUpCard students={waiting} onClick={answer} />}
      >
        <Card
          {...{ width, height, borderRadius }}
          ref={card}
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
