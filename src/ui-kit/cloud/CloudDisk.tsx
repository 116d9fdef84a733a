/*
 * Lays out the cloud disk as a draggable panel with three tabs, a close button and a layer above
 * them. It keeps no state of its own: the caller holds the active key, fills the panes and hears
 * of tab changes and closing through callbacks.
 */
import type { ReactNode } from 'react';
import { DraggablePanel } from '../base/DraggablePanel';
import { IconButton } from '../base/IconButton';
import { TabPane, Tabs } from '../base/Tabs';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';

export interface CloudDiskProps {
  /** "1", "2" or "3", in the order of the panes. */
  activeKey: string;
  onChange: (key: string) => void;
  onClose: () => void;
  publicPane: ReactNode;
  personalPane: ReactNode;
  downloadPane: ReactNode;
  /** Lies over the middle of the panel. */
  children?: ReactNode;
}

/** The frame of the cloud disk. */
export function CloudDisk({ activeKey, onChange, onClose, children, ...panes }: CloudDiskProps) {
  // `onClose` goes to the panel as well as to the button. The button calls it without the click
  // event, and `panes` holds just the three contents, as the other props are taken out by name.
  return (
    <DraggablePanel className="cloud-disk" aria-label={transI18n('scaffold.cloud_storage')} onClose={onClose}>
      <Tabs activeKey={activeKey} onChange={onChange}>
        <TabPane key="1" tab={transI18n('cloud.publicResources')}>
          {panes.publicPane}
        </TabPane>
        <TabPane key="2" tab={transI18n('cloud.personalResources')}>
          {panes.personalPane}
        </TabPane>
        <TabPane key="3" tab={transI18n('cloud.downloadResources')}>
          {panes.downloadPane}
        </TabPane>
      </Tabs>
      <IconButton
        className="cloud-close"
        icon={<Icon type="close" />}
        label={transI18n('close')}
        onClick={() => onClose()}
      />
      <div className="cloud-overlay">{children}</div>
    </DraggablePanel>
  );
}
