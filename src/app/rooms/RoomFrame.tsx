import { observer } from 'mobx-react-lite';
import type { MouseEvent, ReactNode } from 'react';
import { useGlobalContext } from '../../stores';
import { Layout, LayoutAside } from '../../ui-kit';
import { ChatContainer } from '../containers/ChatContainer';
import { NavigationBar } from '../containers/NavigationBar';
import { DialogContainer } from '../dialogs/DialogContainer';
import { LoadingOverlay } from './LoadingOverlay';
import { useJoining } from './useJoining';

interface RoomFrameProps {
  /** Names the kind of room for the styles. */
  kind: string;
  /** Tiles above the chat; in full screen only the chat stays. */
  tiles: ReactNode;
  /** The board and what belongs to it. */
  children: ReactNode;
}

const CONTROLS = 'button, [role="button"], .popover, .board';

/** The keyboard stays with the text that is being typed on the board when a control elsewhere is clicked. */
function keepTyping(event: MouseEvent<HTMLElement>): void {
  const isTyping = event.currentTarget.querySelector('.board-place textarea:focus');
  const target = event.target as Element;
  if (isTyping && target.closest(CONTROLS) && !target.closest('.board-place')) event.preventDefault();
}

/** What the rooms have in common. */
export const RoomFrame = observer(function RoomFrame({ kind, tiles, children }: RoomFrameProps) {
  const { isFullScreen } = useGlobalContext();
  useJoining();
  return (
    <Layout
      direction="col"
      className={`room room-${kind}${isFullScreen ? ' room-full-screen' : ''}`}
      onMouseDown={keepTyping}
    >
      <NavigationBar />
      <Layout className="room-main">
        {children}
        <LayoutAside className="room-aside">
          {!isFullScreen && tiles}
          <ChatContainer />
        </LayoutAside>
      </Layout>
      <DialogContainer />
      <LoadingOverlay />
    </Layout>
  );
});
