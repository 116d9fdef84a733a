import { observer } from 'mobx-react-lite';
import { EduRoleTypeEnum } from '../../session-core/enums';
import { useGlobalContext, useHandsUpContext, useRoomContext } from '../../stores';
import { HandsUpManager, HandsUpSender, transI18n } from '../../ui-kit';
import { logFailure } from '../log-failure';

const HandsUpManagerContainer = observer(function HandsUpManagerContainer() {
  const { processUserCount, onlineUserCount, teacherHandsUpState, handsUpStudentList, ...answers } =
    useHandsUpContext();
  return (
    <HandsUpManager
      {...{ processUserCount, onlineUserCount }}
      unreadCount={0}
      state={teacherHandsUpState}
      studentList={handsUpStudentList}
      onClick={(action, { userUuid }) => {
        const answer = action === 'confirm' ? answers.teacherAcceptHandsUp : answers.teacherRejectHandsUp;
        return logFailure(answer(userUuid));
      }}
    />
  );
});

const HandsUpSenderContainer = observer(function HandsUpSenderContainer() {
  const { handsUpState, teacherUuid, studentHandsUp, studentCancelHandsUp } = useHandsUpContext();
  const { addToast } = useGlobalContext();
  const raise = async () => {
    await studentHandsUp(teacherUuid);
    addToast(transI18n('co_video.hands_up_requsted'), 'success');
  };
  const lower = async () => {
    await studentCancelHandsUp();
    addToast(transI18n('co_video.hands_up_cancelled'), 'warning');
  };
  const click = () => {
    if (handsUpState === 'default') return logFailure(raise());
    return handsUpState === 'actived' && logFailure(lower());
  };
  return <HandsUpSender state={handsUpState} onClick={click} />;
});

/** The teacher answers raised hands, a student raises one. */
export const HandsUpSlot = observer(function HandsUpSlot() {
  const { userRole } = useRoomContext().roomInfo;
  if (userRole === EduRoleTypeEnum.teacher) return <HandsUpManagerContainer />;
  if (userRole === EduRoleTypeEnum.student) return <HandsUpSenderContainer />;
  return null;
});
