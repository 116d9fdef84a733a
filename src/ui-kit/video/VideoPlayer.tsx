import { type ComponentProps, memo, type ReactNode, useId } from 'react';
import { RoleMark } from '../base/RoleMark';
import { classNames } from '../class-names';
import { RewardPlayer } from '../feedback/RewardPlayer';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import type { Placement } from '../popover/placement';
import { Popover } from '../popover/Popover';
import { isSameTile } from './same-tile';
import type { TileToolsProps } from './tile-props';
import { TileTools } from './TileTools';
import { useRewards } from './useRewards';
import { VolumeIndicator } from './VolumeIndicator';

const REWARD_SIZE = 200;
/** Milliseconds that a star is shown. */
const REWARD_TIME = 2000;

function Rewards({ user, stars }: { user: string; stars: number }) {
  const { running, end } = useRewards(user, stars);
  return running.map((id) => (
    <div key={id} className="video-reward">
      <RewardPlayer width={REWARD_SIZE} height={REWARD_SIZE} duration={REWARD_TIME} onClose={() => end(id)} />
    </div>
  ));
}

interface UserLabelProps {
  username?: string;
  isTeacher: boolean;
  micEnabled: boolean;
  micVolume: number;
}

function UserLabel({ username, isTeacher, micEnabled, micVolume }: UserLabelProps) {
  return (
    <div className="video-label video-user" title={username}>
      {micEnabled && <VolumeIndicator volume={micVolume} />}
      <Icon
        type={micEnabled ? 'microphone-on' : 'microphone-off'}
        size={14}
        color={micEnabled ? 'var(--accent)' : 'var(--danger)'}
      />
      <bdi className="video-username">{username}</bdi>
      {isTeacher && <RoleMark role="teacher" />}
    </div>
  );
}

interface TileStateProps {
  id: string;
  isMicOn: boolean;
  isCameraOn: boolean;
  mayWrite: boolean;
  hasTools: boolean;
}

/** What the tile's pictures say, for those who don't see them. */
function TileState({ id, isMicOn, isCameraOn, mayWrite, hasTools }: TileStateProps) {
  const states = [
    isMicOn ? 'microphone_on' : 'microphone_off',
    isCameraOn ? 'camera_on' : 'camera_off',
    ...(mayWrite ? ['board_granted'] : []),
    ...(hasTools ? ['tools_by_key'] : []),
  ];
  return (
    <span id={id} className="visually-hidden">
      {states.map((state) => transI18n(`tile.${state}`)).join(', ')}
    </span>
  );
}

export interface VideoPlayerProps extends TileToolsProps, Omit<ComponentProps<'div'>, 'placeholder' | 'ref'> {
  username?: string;
  stars?: number;
  /** 0 to 1. */
  micVolume?: number;
  /** The kind of user that is shown. */
  userType?: 'teacher' | 'student';
  hideControl?: boolean;
  /** Side of the tile on which the tools open. */
  controlPlacement?: Placement;
  /** Drawn over the content. */
  placeholder?: ReactNode;
}

/** One participant: the picture is the caller's; name, microphone, stars and tools lie over it. */
export const VideoPlayer = memo(function VideoPlayer({
  uid = '',
  username,
  stars = 0,
  micEnabled = false,
  micVolume = 0,
  cameraEnabled = false,
  whiteboardGranted,
  isHost,
  userType = 'student',
  hideControl,
  hideOffAllPodium,
  hideOffPodium,
  hideStars,
  hideBoardGranted,
  hidePrivateChat,
  privateCallEnabled,
  isOnPodium,
  canHoverHideOffAllPodium,
  controlPlacement,
  placement,
  placeholder,
  onMicClick,
  onCameraClick,
  onOffAllPodiumClick,
  onOffPodiumClick,
  onWhiteboardClick,
  onSendStar,
  onPrivateChat,
  className,
  children,
  ...rest
}: VideoPlayerProps) {
  const stateId = useId();
  const isBoardShown = Boolean(whiteboardGranted) && userType === 'student';
  const state = { uid, micEnabled, cameraEnabled, whiteboardGranted, privateCallEnabled, isOnPodium };
  const offer = { isHost, hideOffAllPodium, hideOffPodium, hideStars, hideBoardGranted, hidePrivateChat };
  const events = { onMicClick, onCameraClick, onOffAllPodiumClick, onOffPodiumClick };
  const hostEvents = { onWhiteboardClick, onSendStar, onPrivateChat };
  const tools = (
    <TileTools {...{ ...state, ...offer, ...events, ...hostEvents, canHoverHideOffAllPodium, placement }} />
  );
  return (
    <Popover
      content={hideControl ? undefined : tools}
      placement={controlPlacement}
      overlayClassName="tile-tools"
    >
      <div
        role="group"
        aria-label={username}
        aria-describedby={stateId}
        tabIndex={hideControl ? undefined : 0}
        {...rest}
        className={classNames('video-player', className)}
      >
        <div className="video-content">
          {children}
          {placeholder}
        </div>
        {stars > 0 && (
          <div className="video-label video-stars">
            <Icon type="star" size={14} />x{stars}
          </div>
        )}
        <div className="video-foot">
          <UserLabel
            {...{ username, micEnabled, micVolume }}
            isTeacher={userType === 'teacher' && uid !== ''}
          />
          {isBoardShown && (
            <span className="video-label video-granted">
              <Icon type="authorized-operate" />
            </span>
          )}
        </div>
        <TileState
          id={stateId}
          isMicOn={micEnabled}
          isCameraOn={cameraEnabled}
          mayWrite={isBoardShown}
          hasTools={!hideControl}
        />
        <Rewards user={String(uid)} stars={stars} />
      </div>
    </Popover>
  );
}, isSameTile);
