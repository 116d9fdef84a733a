import { observer } from 'mobx-react-lite';
import { EduRoleTypeEnum } from '../../session-core/enums';
import {
  type LiveClassStatus,
  useGlobalContext,
  useMediaContext,
  useRecordingContext,
  useRoomContext,
} from '../../stores';
import { BizHeader, type BizHeaderProps, transI18n, useFocusHome } from '../../ui-kit';
import { ExitDialog } from '../dialogs/ExitDialog';
import { RecordDialog } from '../dialogs/RecordDialog';
import { SettingDialog } from '../dialogs/SettingDialog';
import { DurationFormat, formatDuration } from '../format-duration';

const STATUS_TEXTS = {
  'pre-class': 'nav.to_start_in',
  'in-class': 'nav.started_elapse',
  'end-class': 'nav.ended_elapse',
};

/** What was measured last says nothing about a line that is away, or through which no media gets. */
const NO_FIGURES = { networkQuality: 'unknown' };
const WITHOUT_FIGURES = ['reconnecting', 'media_blocked'];

function statusText({ classState, duration }: LiveClassStatus): string {
  if (classState === 'default')
    return `-- ${transI18n('nav.short.minutes')} -- ${transI18n('nav.short.seconds')}`;
  return transI18n(STATUS_TEXTS[classState]) + formatDuration(duration, DurationFormat.Timeboard);
}

/** The header of a room: how the class and the line are doing, and the way to recording, devices and exit. */
export const NavigationBar = observer(function NavigationBar() {
  const { isRecording } = useRecordingContext();
  const { roomInfo, liveClassStatus, outage } = useRoomContext();
  const { isNative, cpuUsage, networkQuality, networkLatency, packetLostRate } = useMediaContext();
  const { addDialog } = useGlobalContext();
  const measured = { networkQuality, networkLatency, packetLostRate };
  const figures = outage && WITHOUT_FIGURES.includes(outage) ? NO_FIGURES : measured;

  const open: BizHeaderProps['onClick'] = (key) => {
    if (key === 'setting') addDialog(SettingDialog);
    if (key === 'exit') addDialog(ExitDialog);
    if (key === 'record') addDialog(RecordDialog, { starting: isRecording });
  };
  return (
    <BizHeader
      userType={roomInfo.userRole === EduRoleTypeEnum.teacher ? 'teacher' : 'student'}
      title={roomInfo.roomName}
      titleRef={useFocusHome()}
      classState={outage ? 'outage' : liveClassStatus.classState}
      classStatusText={outage ? transI18n(`nav.${outage}`) : statusText(liveClassStatus)}
      isNative={isNative}
      isRecording={isRecording}
      signalQuality={figures.networkQuality}
      monitor={{ cpuUsage, ...figures }}
      onClick={open}
    />
  );
});
