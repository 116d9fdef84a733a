import { useCallback } from 'react';
import type { BoardContext } from '../contract';
import { useBoardStore, useSceneStore } from './core-context';

/** The whiteboard and the cloud disk. */
export function useBoardContext(): BoardContext {
  const board = useBoardStore();
  const { startOrStopSharing } = useSceneStore();
  const mountToDOM = useCallback(
    (element: HTMLElement | null) => (element ? board.mount(element) : board.unmount()),
    [board],
  );
  return {
    mountToDOM,
    startOrStopSharing,
    downloadList: board.downloadList.filter(({ taskUuid }) => taskUuid),
    openCloudResource: board.putSceneByResourceUuid,
    refreshCloudResources: board.refreshState,
    doUpload: board.handleUpload,
    ...drawing(board),
    ...courseware(board),
  };
}

const drawing = ({
  room,
  ready,
  zoomValue,
  currentPage,
  totalPage,
  currentColor,
  currentStrokeWidth,
  hasPermission,
  currentSelector,
  lineSelector,
  activeMap,
  tools,
  boardPenIsActive,
  changeStroke,
  changeHexColor,
  setTool,
  zoomBoard,
  setZoomScale,
  changeFooterMenu,
  updatePen,
  setLaserPoint,
  installTools,
  revokeBoardPermission,
  grantBoardPermission,
}: ReturnType<typeof useBoardStore>) => ({
  room,
  ready,
  zoomValue,
  currentPage,
  totalPage,
  currentColor,
  currentStrokeWidth,
  hasPermission,
  currentSelector,
  lineSelector,
  activeMap,
  tools,
  boardPenIsActive,
  changeStroke,
  changeHexColor,
  setTool,
  zoomBoard,
  setZoomScale,
  changeFooterMenu,
  updatePen,
  setLaserPoint,
  installTools,
  revokeBoardPermission,
  grantBoardPermission,
});

const courseware = ({
  courseWareList,
  resourcesList,
  activeSceneName,
  personalResources,
  publicResources,
  changeSceneItem,
  closeMaterial,
  removeMaterialList,
  cancelUpload,
  startDownload,
  deleteSingle,
}: ReturnType<typeof useBoardStore>) => ({
  courseWareList,
  resourcesList,
  activeSceneName,
  personalResources,
  publicResources,
  changeSceneItem,
  closeMaterial,
  removeMaterialList,
  cancelUpload,
  startDownload,
  deleteSingle,
});
