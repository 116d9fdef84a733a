import { useLayoutEffect, useRef } from 'react';
import type { Size } from '../../../primitives';
import type { CameraStateRecord } from '../camera/camera-state';
import { RenderLayoutMode } from '../render-engine';
import type { ScreenImplement } from './screen';

export interface ScreenshotOptions extends Size {
  camera: CameraStateRecord;
}

/** A screen's scene once more, through a camera of its own, without input and with its layers in preview mode. */
export function Screenshoter({
  screen,
  camera,
  width,
  height,
}: ScreenshotOptions & { screen: ScreenImplement }) {
  const host = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const { context, wrappedComponents, onRenderDuration } = screen;
    const twin = screen.scene.createScreen({
      context,
      wrappedComponents,
      onRenderDuration,
      className: screen.className,
      engines: screen.updater.engines,
      layoutMode: RenderLayoutMode.Preview,
    });
    twin.transformCamera(camera);
    twin.divElement = host.current;
    // An element that isn't laid out yet has no size to measure.
    twin.refreshSize(width, height);
    return () => void (twin.divElement = null);
  }, [screen, camera, width, height]);
  return <div ref={host} style={{ width, height, pointerEvents: 'none' }} inert />;
}
