import { useLayoutEffect, useMemo, type ReactElement } from 'react';
import type { LogWriter, Rectangle, Size } from '../../../primitives';
import { AdminObserverId } from '../../../sync/engine/index';
import type { ApplianceManager, ScenePath } from '../../../sync/model/index';
import { textOfPath } from '../../../sync/model/scenes/scene-path';
import { unionOf } from '../../engine/geometry';
import {
  RectangleAdapterMode,
  Rurorozir,
  type CameraStateRecord,
  type ScreenImplement,
  type ViewScreenContext,
} from '../../engine/index';
import type { EnginesHub } from '../registry/engines-hub';
import { WhiteboardRender } from '../registry/whiteboard-render';
import { ROOT_CLASS } from '../style/inject';

export interface ScenePictureOptions extends Size {
  applianceManager: ApplianceManager;
  engines: EnginesHub;
  /** Of a live screen, for its plugins, slides and fonts. */
  screenContext: ViewScreenContext;
  logger: LogWriter;
  path: ScenePath;
  /** Without one, all that the page holds is shown. */
  camera?: CameraStateRecord;
}

/** What belongs to a member's work stays with the live screen. */
const ONLY_LOOKED_AT = {
  observerId: AdminObserverId,
  disableOthersSelectingBox: true,
  updateCursorClass: () => {},
  textareaHub: undefined,
};

function createScreen({ screenContext, engines, logger, width, height }: ScenePictureOptions) {
  return new Rurorozir(screenContext.deviceType).createScene(logger).createScreen({
    className: ROOT_CLASS,
    context: { ...screenContext, ...ONLY_LOOKED_AT },
    engines: engines.enginesList,
    width,
    height,
  });
}

function cameraForAll(screen: ScreenImplement, { applianceManager, path }: ScenePictureOptions) {
  const rectangles: readonly Rectangle[] = applianceManager.scenes.getScene(path)?.components ?? [];
  if (!rectangles.length) return screen.camera;
  return screen.cameraWithAdaptRectangle(rectangles.reduce(unionOf), RectangleAdapterMode.Centering);
}

function ScenePicture({ options }: { options: ScenePictureOptions }) {
  const screen = useMemo(() => createScreen(options), [options]);
  const camera = useMemo(() => options.camera ?? cameraForAll(screen, options), [screen, options]);
  useLayoutEffect(() => {
    const render = new WhiteboardRender(screen, options.applianceManager, options.engines);
    render.floatBarMask = true;
    render.focusScenePath = textOfPath(options.path);
    return () => render.release();
  }, [screen, options]);
  return screen.renderScreenshot({ camera });
}

/** One page of the board, to be looked at. It follows what is drawn on its page while it is mounted. */
export const screenshot = (options: ScenePictureOptions): ReactElement => <ScenePicture options={options} />;
