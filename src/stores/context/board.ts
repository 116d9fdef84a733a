import { useCallback } from 'react';
import { pick } from '../../base/pick';
import { useBoardStore, useSceneStore } from './core-context';

const DRAWING = [
  'room',
  'ready',
  'zoomValue',
  'currentPage',
  'totalPage',
  'currentColor',
  'currentStrokeWidth',
  'hasPermission',
  'currentSelector',
  'lineSelector',
  'activeMap',
  'tools',
  'boardPenIsActive',
  'changeStroke',
  'changeHexColor',
  'setTool',
  'zoomBoard',
  'setZoomScale',
  'changeFooterMenu',
  'updatePen',
  'setLaserPoint',
  'installTools',
  'revokeBoardPermission',
  'grantBoardPermission',
] as const;

const COURSEWARE = [
  'courseWareList',
  'resourcesList',
  'activeSceneName',
  'isSlideShown',
  'personalResources',
  'publicResources',
  'changeSceneItem',
  'closeMaterial',
  'removeMaterialList',
  'upload',
  'cancelUpload',
  'startDownload',
  'deleteSingle',
] as const;

/** The whiteboard and the cloud disk. */
export function useBoardContext() {
  const board = useBoardStore();
  const mountToDOM = useCallback(
    (element: HTMLElement | null) => (element ? board.mount(element) : board.unmount()),
    [board],
  );
  return {
    ...pick(board, ...DRAWING, ...COURSEWARE),
    ...pick(useSceneStore(), 'startOrStopSharing'),
    /** A ref callback: an element mounts the board there, nothing takes it away. */
    mountToDOM,
    downloadList: board.downloadList.filter(({ taskUuid }) => taskUuid),
    openCloudResource: board.putSceneByResourceUuid,
    refreshCloudResources: board.refreshState,
    doUpload: board.handleUpload,
  };
}
