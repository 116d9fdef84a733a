import { type ReactNode, useId, useRef } from 'react';
import Draggable, { type DraggableEvent } from 'react-draggable';
import { IconButton } from '../base/IconButton';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import { CLASSROOM } from '../root';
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

/** The scroll bar belongs to the list, and so does a finger that moves over its rows. */
const startsDrag = (event: DraggableEvent) => {
  const target = event.target as Element;
  const isOnBar =
    'offsetX' in event && event.offsetX > target.clientWidth && target.scrollHeight > target.clientHeight;
  const isScroll = 'touches' in event && target.closest('.roster-table') !== null;
  return isOnBar || isScroll ? false : undefined;
};

export function RosterPanel({
  title = transI18n('roster.user_list'),
  teacherName,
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
  const panel = useRef<HTMLDivElement>(null);
  const titleId = useId();
  return (
    <Draggable
      nodeRef={panel}
      disabled={!isDraggable}
      cancel={`button, input${undraggable && `, ${undraggable}`}`}
      bounds={CLASSROOM}
      onStart={startsDrag}
    >
      <div
        role="dialog"
        aria-labelledby={titleId}
        tabIndex={-1}
        onKeyDown={(event) => event.key === 'Escape' && !event.defaultPrevented && onClose()}
        {...rest}
        ref={panel}
        className={classNames('roster', className)}
      >
        <div className="roster-title">
          <h2 id={titleId} title={title}>
            {title}
          </h2>
          <IconButton
            icon={<Icon type="close" />}
            label={transI18n('toast.cancel')}
            onClick={() => onClose()}
          />
        </div>
        <div className="roster-header">
          <span className="roster-teacher" title={teacherName}>
            {transI18n('roster.teacher_name')}
            {teacherName}
          </span>
          {headerEnd}
        </div>
        <RosterTable rows={dataSource} {...{ columns, role, localUserUuid, userType, onClick }} />
      </div>
    </Draggable>
  );
}
