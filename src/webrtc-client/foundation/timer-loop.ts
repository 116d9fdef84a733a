import { startTextWorker } from '../../base/text-worker';

const MS_PER_SECOND = 1000;

const CLOCK = 'onmessage = ({ data }) => setInterval(() => postMessage(0), data)';

/**
 * Calls back `ticksPerSecond` times a second until the returned function is called. A hidden page
 * gets its own timers once a second at best, a worker's go on: so a worker beats the time, and the
 * page's timer only where the page may not start one.
 */
export function startTimerLoop(callback: () => void, ticksPerSecond: number): () => void {
  const interval = MS_PER_SECOND / ticksPerSecond;
  let timer: ReturnType<typeof setInterval> | undefined;
  const beatHere = () => void (timer ??= setInterval(callback, interval));
  const worker = startClock(interval, callback, beatHere);
  if (!worker) beatHere();
  return () => {
    worker?.terminate();
    clearInterval(timer);
  };
}

function startClock(interval: number, onTick: () => void, onFailure: () => void): Worker | undefined {
  const worker = startTextWorker(CLOCK);
  worker?.addEventListener('message', onTick);
  worker?.addEventListener('error', onFailure);
  worker?.postMessage(interval);
  return worker;
}
