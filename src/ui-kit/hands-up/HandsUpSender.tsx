import { Card, type CardProps } from '../base/Card';
import { IconButton } from '../base/IconButton';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import type { HandState } from './hands-up-props';

export interface HandsUpSenderProps extends Omit<CardProps, 'onClick' | 'children'> {
  state?: HandState | '';
  onClick?: () => unknown;
}

const COLORS: Record<HandState, string> = {
  default: 'var(--icon-idle)',
  actived: 'var(--accent)',
  forbidden: 'var(--icon-muted)',
};

/** The student's button that raises the hand and takes it down. */
export function HandsUpSender({ state, onClick, className, ...rest }: HandsUpSenderProps) {
  const shown = state || 'default';
  return (
    <Card
      width={40}
      height={40}
      borderRadius={20}
      {...rest}
      className={classNames('hands-up-sender', `hands-up-${shown}`, className)}
    >
      <IconButton
        icon={
          <Icon
            type={shown === 'default' ? 'hands-up-student' : 'hands-up'}
            size={28}
            color={COLORS[shown]}
          />
        }
        label={transI18n('hands_up')}
        aria-pressed={shown === 'actived'}
        aria-disabled={shown === 'forbidden'}
        placement="top"
        onClick={() => onClick?.()}
      />
    </Card>
  );
}
