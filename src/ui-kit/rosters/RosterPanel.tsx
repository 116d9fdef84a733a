import { type ReactNode, useId } from 'react';
import { DraggablePanel } from '../base/DraggablePanel';
import { IconButton } from '../base/IconButton';
import { type MarkedRole, RoleMark } from '../base/RoleMark';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import type { RosterProps } from './roster-props';
import { RosterTable } from './RosterTable';

interface RosterPanelProps extends RosterProps {
  /** Stands beside the teacher's name. */
  headerEnd?: ReactNode;
  /** Selector of what a drag can't start on. */
  undraggable?: string;
  userType?: string;
}

const logClose = () => console.log('onClose');

const Leader = ({ role, name }: { role: MarkedRole; name?: string }) => (
  <span className="roster-leader" title={name}>
    <RoleMark role={role} /> <bdi>{name}</bdi>
  </span>
);

export function RosterPanel({
  title = transI18n('roster.user_list'),
  teacherName,
  assistantNames = [],
  localUserUuid,
  dataSource = [],
  columns = [],
  role,
  isDraggable = true,
  onClick,
  onClose = logClose,
  headerEnd,
  undraggable = '',
  userType,
  className,
  ...rest
}: RosterPanelProps) {
  const titleId = useId();
  return (
    <DraggablePanel
      aria-labelledby={titleId}
      {...rest}
      {...{ isDraggable, undraggable, onClose }}
      className={classNames('roster', className)}
    >
      <div className="roster-title">
        <h2 id={titleId} title={title}>
          {title}
        </h2>
        <IconButton icon={<Icon type="close" />} label={transI18n('close')} onClick={() => onClose()} />
      </div>
      <div className="roster-header">
        <div className="roster-staff">
          <Leader role="teacher" name={teacherName} />
          {assistantNames.map((name, index) => (
            <Leader key={index} role="assistant" name={name} />
          ))}
        </div>
        {headerEnd}
      </div>
      <RosterTable rows={dataSource} {...{ columns, role, localUserUuid, userType, onClick }} />
    </DraggablePanel>
  );
}
