import { type ReactNode, useState } from 'react';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { Popover } from '../popover/Popover';
import type { TabEntry } from './Tabs';

interface MoreTabsProps {
  entries: TabEntry[];
  icon: ReactNode;
  activeKey?: string;
  onChoose?: (key: string) => void;
}

/** All tabs as a list, for those that don't fit beside each other. */
export function MoreTabs({ entries, icon, activeKey, onChoose }: MoreTabsProps) {
  const [isOpen, setOpen] = useState(false);
  const choose = (key: string) => {
    setOpen(false);
    onChoose?.(key);
  };
  const list = entries.map(({ key, tab }) => (
    <button
      key={key}
      type="button"
      className={classNames('option', key === activeKey && 'active')}
      title={typeof tab === 'string' ? tab : undefined}
      onClick={() => choose(key)}
    >
      <span className="tabs-tab-text">{tab}</span>
    </button>
  ));
  return (
    <Popover
      visible={isOpen}
      onVisibleChange={setOpen}
      placement="bottomRight"
      transitionName="tabs-slide-up"
      overlayClassName="option-list"
      content={list}
    >
      <button type="button" className="icon-btn" aria-label={transI18n('tool.more')} aria-expanded={isOpen}>
        {icon}
      </button>
    </Popover>
  );
}
