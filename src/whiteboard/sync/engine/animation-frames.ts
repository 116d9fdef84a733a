/** What runs first within one animation frame: what others did, what moves, then the picture of it. */
export enum AnimationPriority {
  Playout,
  ComponentMoving,
  CameraMoving,
  Rendering,
}

type FrameCallback = (now: number) => void;

const queues: Set<FrameCallback>[] = [new Set(), new Set(), new Set(), new Set()];
let isRequested = false;

/**
 * Each queue is read when its turn comes: a picture that a camera move asks for is painted in the same
 * frame. What a callback asks for in its own queue waits for the next frame.
 */
function runFrame(now: number): void {
  for (const queue of queues) {
    const callbacks = [...queue];
    // One callback may have called off another.
    for (const callback of callbacks) if (queue.delete(callback)) run(callback, now);
  }
  isRequested = false;
  if (queues.some((queue) => queue.size)) request();
}

/** One screen's failure must not stop the others' frames. */
function run(callback: FrameCallback, now: number): void {
  try {
    callback(now);
  } catch (error) {
    reportError(error);
  }
}

function request(): void {
  if (isRequested) return;
  isRequested = true;
  requestAnimationFrame(runFrame);
}

/** Runs a callback once in the next frame; gives the undo. */
export function onNextFrame(priority: AnimationPriority, callback: FrameCallback): () => void {
  queues[priority]!.add(callback);
  request();
  return () => void queues[priority]!.delete(callback);
}
