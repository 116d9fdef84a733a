import { IconButton } from '../base/IconButton';
import { transI18n } from '../i18n/translator';
import { Icon, type IconType } from '../icon/Icon';
import type { TileToolsProps } from './tile-props';

interface TileTool {
  icon: IconType;
  /** Key of its text. */
  label: string;
  /** Off, where that is a warning. */
  isOff?: boolean;
  isActive?: boolean;
  isMuted?: boolean;
  isHidden?: boolean;
  report: () => unknown;
}

const logAllPodiums = () => console.log('on clear podiums');
export const logPrivateChat = (uid: unknown) => console.log('onPrivateChat', uid);

/** The tile shows what is being done to a device, and the last click counts: these wait for nothing. */
function deviceTools({ uid = '', micEnabled, cameraEnabled, ...events }: TileToolsProps): TileTool[] {
  return [
    {
      icon: micEnabled ? 'microphone-on-outline' : 'microphone-off-outline',
      label: micEnabled ? 'Close Microphone' : 'Open Microphone',
      isOff: !micEnabled,
      report: () => void events.onMicClick?.(uid),
    },
    {
      icon: cameraEnabled ? 'camera' : 'camera-off',
      label: cameraEnabled ? 'Close Camera' : 'Open Camera',
      isOff: !cameraEnabled,
      report: () => void events.onCameraClick?.(uid),
    },
  ];
}

function podiumTools(props: TileToolsProps): TileTool[] {
  const { uid = '', hideOffAllPodium = true, onOffAllPodiumClick = logAllPodiums } = props;
  return [
    {
      icon: 'invite-to-podium',
      label: 'Clear Podiums',
      isMuted: !props.canHoverHideOffAllPodium,
      isHidden: hideOffAllPodium,
      report: () => onOffAllPodiumClick(),
    },
    {
      icon: 'invite-to-podium',
      label: 'Clear Podium',
      isMuted: props.isOnPodium,
      isHidden: props.hideOffPodium,
      report: () => props.onOffPodiumClick?.(uid),
    },
  ];
}

function rewardTools(props: TileToolsProps): TileTool[] {
  const { uid = '', whiteboardGranted, privateCallEnabled, hidePrivateChat = true } = props;
  const { onPrivateChat = logPrivateChat } = props;
  return [
    {
      icon: whiteboardGranted ? 'authorized-operate' : 'un-authorized-operate',
      label: whiteboardGranted ? 'Close Whiteboard' : 'Open Whiteboard',
      isActive: whiteboardGranted,
      isHidden: props.hideBoardGranted,
      report: () => props.onWhiteboardClick?.(uid),
    },
    {
      icon: 'star-outline',
      label: 'Star',
      isHidden: props.hideStars,
      report: () => props.onSendStar?.(uid),
    },
    {
      icon: privateCallEnabled ? 'private-call-on' : 'private-call-off',
      label: privateCallEnabled ? 'Close Private Call' : 'Open Private Call',
      isActive: privateCallEnabled,
      isHidden: hidePrivateChat,
      report: () => onPrivateChat(uid),
    },
  ];
}

/** What the viewer can do for the user of a tile. */
export function TileTools(props: TileToolsProps) {
  const hostTools = props.isHost ? [...podiumTools(props), ...rewardTools(props)] : [];
  const tools = [...deviceTools(props), ...hostTools].filter(({ isHidden }) => !isHidden);
  // A switched tool stays the same button: it has the focus.
  return tools.map(({ icon, label, isOff, isActive, isMuted, report }, index) => (
    <IconButton
      key={index}
      icon={<Icon type={icon} color={isOff ? 'var(--danger)' : undefined} />}
      label={transI18n(label)}
      placement={props.placement}
      className={isMuted ? 'tile-tool-muted' : isActive ? 'active' : undefined}
      onClick={report}
    />
  ));
}
