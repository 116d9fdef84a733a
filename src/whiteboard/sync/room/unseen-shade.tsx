import { observer } from 'mobx-react-lite';
import { useEffect, useReducer, type ReactNode } from 'react';
import { pointOnScreen } from '../../display/engine/camera/camera';
import type { ScreenImplement, WrappedComponent } from '../../display/index';
import type { Rectangle } from '../../primitives';

interface ShadeOptions {
  /** What the broadcaster sees, for a member who may write and isn't it. */
  seenByBroadcaster(): Rectangle | undefined;
  screen(): ScreenImplement | undefined;
}

const SHADE = 'rgb(27 36 54 / 9%)';

/** A pixel more or less is the camera's rounding. */
const ROUNDING_PX = 2;

/** Draws anew when the screen gets another size, or its user looks elsewhere. */
function useScreenUpdates(screen: ScreenImplement | undefined): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const update = () => redraw();
    screen?.addScreenUpdatedListener(update);
    return () => screen?.removeScreenUpdatedListener(update);
  }, [screen]);
}

const Shade = observer(function Shade({ seenByBroadcaster, screen: screenOf }: ShadeOptions) {
  const screen = screenOf();
  useScreenUpdates(screen);
  const seen = seenByBroadcaster();
  if (!screen || !seen) return null;
  // Where the camera comes to rest: one that follows is always a little late.
  const camera = screen.glance.past(screen.targetCamera);
  const onScreen = (x: number, y: number) => pointOnScreen(camera, screen, x, y);
  const from = onScreen(seen.originX, seen.originY);
  const to = onScreen(seen.originX + seen.width, seen.originY + seen.height);
  const isAllSeen = Math.max(from.x, from.y, screen.width - to.x, screen.height - to.y) <= ROUNDING_PX;
  if (isAllSeen) return null;
  return (
    <div
      className="unseen-shade"
      style={{ position: 'absolute', inset: 0, overflow: 'clip', pointerEvents: 'none' }}
    >
      <div
        style={{
          position: 'absolute',
          left: from.x,
          top: from.y,
          width: to.x - from.x,
          height: to.y - from.y,
          boxShadow: `0 0 0 1e5px ${SHADE}`,
        }}
      />
    </div>
  );
});

/** Whoever writes where the teacher doesn't look is to notice it: that part of the board lies in shade. */
export const shadeUnseen =
  (options: ShadeOptions): WrappedComponent =>
  ({ children }: { children?: ReactNode }) => (
    <>
      {children}
      <Shade {...options} />
    </>
  );
