import { useId } from 'react';
import { IconButton } from '../base/IconButton';
import { useMeantUser } from '../hooks/useMeantUser';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import type { HandsUpStudent } from './hands-up-props';

export type HandsUpAnswer = (action: 'confirm' | 'cancel', student: HandsUpStudent) => unknown;

interface StudentsHandsUpCardProps {
  /** Those who wait. */
  students: HandsUpStudent[];
  onClick?: HandsUpAnswer;
}

export function StudentsHandsUpCard({ students, onClick }: StudentsHandsUpCardProps) {
  // All rows have the same two buttons: the name says whose they are.
  const id = useId();
  const holdBack = useMeantUser();
  return students.map((student, index) => (
    <div
      key={index}
      className="hands-up-student"
      onClickCapture={(event) => holdBack(event, student.userUuid)}
    >
      <span id={`${id}${index}`} className="hands-up-name" title={student.userName}>
        {student.userName}
      </span>
      <IconButton
        icon={<Icon type="checked" fillsBox />}
        label={transI18n('co_video.accept')}
        aria-describedby={`${id}${index}`}
        placement="top"
        onClick={() => onClick?.('confirm', student)}
      />
      <IconButton
        icon={<Icon type="close" />}
        label={transI18n('co_video.refuse')}
        aria-describedby={`${id}${index}`}
        placement="top"
        onClick={() => onClick?.('cancel', student)}
      />
    </div>
  ));
}
