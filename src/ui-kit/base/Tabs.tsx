import { Tabs as Radix } from 'radix-ui';
import {
  Children,
  type ComponentProps,
  isValidElement,
  type ReactElement,
  type ReactNode,
  useState,
} from 'react';
import { classNames } from '../class-names';
import { Icon } from '../icon/Icon';
import { MoreTabs } from './MoreTabs';
import { useTabStrip } from './useTabStrip';

export interface TabPaneProps {
  tab: ReactNode;
  closable?: boolean;
  /** A picture, not a control: the tab itself reports the click on it. */
  closeIcon?: ReactNode;
  children?: ReactNode;
}

/** One tab with its content; its `key` names it. `Tabs` draws it. */
export function TabPane(_props: TabPaneProps) {
  return null;
}

export interface TabsProps extends Omit<ComponentProps<'div'>, 'onChange' | 'defaultValue' | 'dir'> {
  type?: 'line' | 'card' | 'editable-card';
  /** Without it the tabs keep the choice themselves, and begin with the first. */
  activeKey?: string;
  onChange?: (key: string) => void;
  /** The close control of a tab was used, by pointer or with the delete key. */
  onEdit?: (key: string, action: 'remove') => void;
  centered?: boolean;
  prefixCls?: string;
  moreIcon?: ReactNode;
}

export interface TabEntry extends TabPaneProps {
  key: string;
}

const entriesOf = (children: ReactNode): TabEntry[] => {
  const entries: TabEntry[] = [];
  Children.forEach(children, (child) => {
    if (!isValidElement(child)) return;
    const pane = child as ReactElement<TabPaneProps>;
    entries.push({ ...pane.props, key: pane.key ?? String(entries.length) });
  });
  return entries;
};

export function Tabs({
  type = 'line',
  activeKey,
  onChange,
  onEdit,
  centered,
  prefixCls = 'tabs',
  moreIcon = <Icon type="more" />,
  className,
  children,
  ...rest
}: TabsProps) {
  const entries = entriesOf(children);
  const [chosenKey, setChosenKey] = useState<string>();
  const shownKey = activeKey ?? (entries.find(({ key }) => key === chosenKey) ?? entries[0])?.key ?? '';
  const choose = (key: string) => {
    setChosenKey(key);
    onChange?.(key);
  };
  const strip = useTabStrip(shownKey, entries.length);
  const isEditable = type === 'editable-card';
  const own = classNames(
    prefixCls,
    type !== 'line' && `${prefixCls}-card`,
    isEditable && `${prefixCls}-editable-card`,
    centered && `${prefixCls}-centered`,
    className,
  );
  return (
    <Radix.Root
      {...rest}
      // Choosing a tab turns the page for the whole class: not while the arrow keys pass over it.
      activationMode="manual"
      className={own}
      value={shownKey}
      onValueChange={choose}
    >
      <div className={`${prefixCls}-nav`}>
        <Radix.List ref={strip.ref} className={`${prefixCls}-nav-list`}>
          {entries.map((entry) => (
            <Tab
              key={entry.key}
              entry={entry}
              prefixCls={prefixCls}
              onClose={
                isEditable && entry.closable !== false ? () => onEdit?.(entry.key, 'remove') : undefined
              }
            />
          ))}
        </Radix.List>
        {strip.isOverflowing && (
          <MoreTabs entries={entries} icon={moreIcon} activeKey={shownKey} onChoose={choose} />
        )}
      </div>
      {entries.map(
        ({ key, children: content }) =>
          content && (
            <Radix.Content key={key} value={key} className={`${prefixCls}-content`}>
              {content}
            </Radix.Content>
          ),
      )}
    </Radix.Root>
  );
}

interface TabProps {
  entry: TabEntry;
  prefixCls: string;
  onClose?: () => void;
}

function Tab({ entry, prefixCls, onClose }: TabProps) {
  return (
    <Radix.Trigger
      value={entry.key}
      className={`${prefixCls}-tab`}
      title={typeof entry.tab === 'string' ? entry.tab : undefined}
      // A tab without content has nothing that it could control.
      {...(!entry.children && { 'aria-controls': undefined })}
      onKeyDown={(event) => {
        if (event.key !== 'Delete' || !onClose) return;
        // The board would delete what is selected on it.
        event.stopPropagation();
        onClose();
      }}
    >
      <span className={`${prefixCls}-tab-text`}>{entry.tab}</span>
      {onClose && (
        <span
          className={`${prefixCls}-tab-remove`}
          // The tab is chosen when the pointer goes down on it: closing it must not choose it first.
          onMouseDown={(event) => event.stopPropagation()}
          onClick={onClose}
        >
          {entry.closeIcon ?? <Icon type="close" size={16} />}
        </span>
      )}
    </Radix.Trigger>
  );
}
