import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { pointOnScreen } from '../../display/engine/camera/camera';
import type { ScreenImplement, WrappedComponent } from '../../display/index';
import type { Rectangle } from '../../primitives';

interface ShadeOptions {
  /** What the broadcaster sees, for a member who may write and isn't it. */
  seenByBroadcaster(): Rectangle | undefined;
  /** Read when it has got another camera or size. */
  screen(): ScreenImplement | undefined;
}

const SHADE = 'rgb(27 36 54 / 9%)';

/** A pixel more or less is the camera's rounding. */
const ROUNDING_PX = 2;

const Shade = observer(function Shade({ seenByBroadcaster, screen: screenOf }: ShadeOptions) {
  const screen = screenOf();
  const seen = seenByBroadcaster();
  if (!screen || !seen) return null;
  // Where the camera comes to rest: one that follows is always a little late.
  const onScreen = (x: number, y: number) => pointOnScreen(screen.targetCamera, screen, x, y);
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
