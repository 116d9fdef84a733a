import { steadyNow } from '../../../base/steady-now';
import { isChrome, startTimerLoop } from '../../foundation';

/** Calls `draw` `fps` times a second, in step with the display, until the signal ends it. */
export function startFrameLoop(draw: () => void, fps: number, signal: AbortSignal): void {
  const interval = 1000 / fps;
  let lastRenderTime = steadyNow();
  let request = requestAnimationFrame(function onDisplayFrame(now) {
    request = requestAnimationFrame(onDisplayFrame);
    const elapsed = now - lastRenderTime;
    if (elapsed < interval) return;
    // Lateness doesn't add up; whole frames that were missed are not made up for.
    lastRenderTime = now - (elapsed % interval);
    draw();
  });
  signal.addEventListener('abort', () => cancelAnimationFrame(request));
  if (isChrome()) goOnWhileHidden(draw, fps, signal);
}

/** A hidden page gets no display frames, and the others still want to see the picture. */
function goOnWhileHidden(draw: () => void, fps: number, signal: AbortSignal): void {
  let stopChromeBackgroundLoop: (() => void) | undefined;
  const follow = () => {
    stopChromeBackgroundLoop?.();
    stopChromeBackgroundLoop = document.hidden && !signal.aborted ? startTimerLoop(draw, fps) : undefined;
  };
  document.addEventListener('visibilitychange', follow, { signal });
  signal.addEventListener('abort', follow);
  follow();
}
