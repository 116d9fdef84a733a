import type { ComponentProps, Ref } from 'react';
import { IconButton } from '../base/IconButton';
import { Inline } from '../base/Inline';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import { LayoutHeader } from '../layout/layout';
import { Popover } from '../popover/Popover';
import { type NetworkMonitor, SignalIcon, SignalPanel } from './SignalPanel';

export interface BizHeaderProps extends Omit<ComponentProps<'header'>, 'title' | 'onClick'> {
  title?: string;
  titleRef?: Ref<HTMLHeadingElement>;
  /** "pre-class", "in-class", "end-class", or "outage" while a line is away; anything else keeps the default colour. */
  classState?: string;
  classStatusText?: string;
  isRecording?: boolean;
  isNative?: boolean;
  signalQuality?: string;
  monitor?: NetworkMonitor;
  userType?: 'teacher' | 'student';
  onClick: (action: 'record' | 'setting' | 'exit') => unknown;
}

const STATUS_COLORS: Record<string, string> = {
  'pre-class': 'var(--ink-3)',
  'in-class': 'var(--ink-3)',
  'end-class': 'var(--danger)',
  outage: 'var(--danger-strong)',
};

/** The bar on top of the room. */
export function BizHeader({
  title,
  titleRef,
  classState = '',
  classStatusText,
  isRecording = false,
  isNative = false,
  signalQuality = '',
  monitor,
  userType = 'student',
  onClick,
  className,
  ...rest
}: BizHeaderProps) {
  return (
    <LayoutHeader {...rest} className={classNames('biz-header', className)}>
      <Popover placement="bottomLeft" content={monitor && <SignalPanel {...{ monitor, isNative }} />}>
        <button type="button" className="icon-btn" aria-label={transI18n('signal.status')}>
          <SignalIcon quality={signalQuality} />
        </button>
      </Popover>
      <div className="biz-header-title">
        <h1 ref={titleRef} tabIndex={-1} title={title}>
          {title}
        </h1>
        <Inline
          className={classNames('biz-header-status', classState === 'end-class' && 'biz-header-ended')}
          color={STATUS_COLORS[classState]}
        >
          {classStatusText}
        </Inline>
      </div>
      {userType === 'teacher' && (
        <IconButton
          icon={<Icon type={isRecording ? 'recording' : 'record'} />}
          label={transI18n(isRecording ? 'biz-header.recording' : 'biz-header.start_record')}
          className={isRecording ? 'active' : undefined}
          onClick={() => onClick('record')}
        />
      )}
      <IconButton
        icon={<Icon type="set" />}
        label={transI18n('biz-header.setting')}
        onClick={() => onClick('setting')}
      />
      <IconButton
        icon={<Icon type="exit" />}
        label={transI18n('biz-header.exit')}
        onClick={() => onClick('exit')}
      />
    </LayoutHeader>
  );
}
