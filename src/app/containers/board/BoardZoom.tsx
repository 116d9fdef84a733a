import { observer } from 'mobx-react-lite';
import { useBoardContext, useGlobalContext, useScreenShareContext } from '../../../stores';
import { type ZoomClick, ZoomController } from '../../../ui-kit';

/** Full screen, zoom and pages. */
export const BoardZoom = observer(function BoardZoom() {
  const { isFullScreen } = useGlobalContext();
  const { isBoardCovered } = useScreenShareContext();
  const { zoomValue, currentPage, totalPage, ...board } = useBoardContext();
  const actions: Record<ZoomClick, () => void> = {
    max: () => board.zoomBoard('fullscreen'),
    min: () => board.zoomBoard('fullscreenExit'),
    'zoom-out': () => board.setZoomScale('out'),
    'zoom-in': () => board.setZoomScale('in'),
    backward: () => board.changeFooterMenu('prev_page'),
    forward: () => board.changeFooterMenu('next_page'),
  };
  return (
    <ZoomController
      {...{ zoomValue, currentPage, totalPage }}
      className="board-zoom"
      maximum={!isFullScreen}
      isCovered={isBoardCovered}
      clickHandler={(type) => actions[type]()}
    />
  );
});
