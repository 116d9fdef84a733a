import { ErrorCode, logger, OrvanaRTCError, SdkEventEmitter } from '../../foundation';

/** What browsers accept as a user's gesture; sound may start from then on. */
const GESTURES = [
  'click',
  'contextmenu',
  'auxclick',
  'dblclick',
  'mousedown',
  'mouseup',
  'touchend',
  'keydown',
  'keyup',
];

export const audioContextEvents = new SdkEventEmitter<{
  'state-change': [];
  /** Something was to be heard while the browser still kept the context silent. */
  'autoplay-failed': [];
}>();

let shared: AudioContext | undefined;
let waitingForGesture: AbortController | undefined;

function waitForGesture(context: AudioContext): void {
  if (waitingForGesture) return;
  waitingForGesture = new AbortController();
  const options = { capture: true, passive: true, signal: waitingForGesture.signal };
  for (const gesture of GESTURES) window.addEventListener(gesture, () => keepRunning(context, true), options);
}

function stopWaiting(): void {
  waitingForGesture?.abort();
  waitingForGesture = undefined;
}

/** Browsers start a context suspended, and suspend it again for a phone call or a lost output device. */
function keepRunning(context: AudioContext, isGesture: boolean): void {
  if (context.state === 'running') return stopWaiting();
  if (context.state === 'closed') return;
  waitForGesture(context);
  const lookAgain = () => keepRunning(context, false);
  if (isGesture) context.resume().then(lookAgain, lookAgain);
}

/** Safari had the audio graph under a name of its own until version 14. */
function contextClass(): typeof AudioContext {
  const { AudioContext: standard, webkitAudioContext } = globalThis as typeof globalThis & {
    webkitAudioContext?: typeof AudioContext;
  };
  const found = standard ?? webkitAudioContext;
  if (found) return found;
  logger.error('your browser is not support web audio');
  throw new OrvanaRTCError(ErrorCode.NOT_SUPPORTED, 'can not create audio context');
}

function createContext(): AudioContext {
  const Context = contextClass();
  logger.info('create audio context');
  const context = new Context();
  context.onstatechange = () => {
    audioContextEvents.emit('state-change');
    keepRunning(context, true);
  };
  keepRunning(context, false);
  return context;
}

/** The page's one audio context: browsers allow only a few. */
export function getAudioContext(): AudioContext {
  shared ??= createContext();
  return shared;
}

let graphs = 0;

/** For a graph of its own; `releaseAudioContext` tells that it is gone. */
export function holdAudioContext(): AudioContext {
  const context = getAudioContext();
  graphs++;
  return context;
}

/**
 * The last graph takes the context with it. Chromium keeps every node that a media track has fed
 * for as long as its context lives, and a context without a graph keeps the sound hardware awake.
 */
export function releaseAudioContext(): void {
  if (--graphs > 0 || !shared) return;
  shared.onstatechange = null;
  shared.close().catch(() => {});
  shared = undefined;
  stopWaiting();
}
