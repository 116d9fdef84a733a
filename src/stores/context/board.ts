/*
 * Gives components one object made of board store fields, the screen sharing switch of the scene
 * store and a few renamed board methods. Fields taken by name are read only on access, so a
 * component follows just what it uses.
 */
import { useCallback } from 'react';
import { useBoardStore, useSceneStore } from './core-context';
import { fields, together } from './fields';

/**
 * The literal types kept by "as const" let fields check each name against the store; plain strings
 * would not compile.
 */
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
  'openTabsOf',
  'upload',
  'cancelUpload',
  'startDownload',
  'deleteSingle',
] as const;

/** The whiteboard and the cloud disk. */
export function useBoardContext() {
  const board = useBoardStore();
  // React calls a changed ref callback with null and then with the element, so a new function at
  // each render would unmount and remount the board.
  const mountToDOM = useCallback(
    (element: HTMLElement | null) => (element ? board.mount(element) : board.unmount()),
    [board],
  );
  return together(fields(board, ...DRAWING, ...COURSEWARE), fields(useSceneStore(), 'startOrStopSharing'), {
    /** A ref callback: an element mounts the board there, nothing takes it away. */
    mountToDOM,
    // Tasks without an id are left out. The filter runs at each read and returns a new array.
    get downloadList() {
      return board.downloadList.filter(({ taskUuid }) => taskUuid);
    },
    openCloudResource: board.putSceneByResourceUuid,
    refreshCloudResources: board.refreshState,
    doUpload: board.handleUpload,
  });
}
