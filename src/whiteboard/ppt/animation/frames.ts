type Animation = (now: number) => void;

const animations = new Set<Animation>();
const afterAnimations = new Set<() => void>();
let request: number | undefined;

/** Calls `animation` on every frame until it is removed. Without any, no frame is asked for. */
export function addAnimation(animation: Animation): void {
  animations.add(animation);
  request ??= requestAnimationFrame(frame);
}

export function removeAnimation(animation: Animation): void {
  animations.delete(animation);
  if (animations.size > 0 || request === undefined) return;
  cancelAnimationFrame(request);
  request = undefined;
}

/** Calls `invoker` in every frame, once all animations have had their turn. */
export function addAfterAnimationsInvoker(invoker: () => void): void {
  afterAnimations.add(invoker);
}

export function removeAfterAnimationsInvoker(invoker: () => void): void {
  afterAnimations.delete(invoker);
}

function frame(): void {
  request = requestAnimationFrame(frame);
  // Not the frame's own time stamp: that may lie before the click that began an effect.
  const now = performance.now();
  for (const animation of animations) animation(now);
  for (const invoker of afterAnimations) invoker();
}
