import { explainRefusal } from '../../services/error-texts';
import { GenericErrorWrapper } from '../../session-core';
import { Unanswered } from '../../session-core/base/http';
import { SceneRefusal } from '../../session-core/room/scene-transport';
import { DeviceError, isUserRefusal } from '../scene/device-error';
import type { UIStore } from './index';

type Teller = Pick<UIStore, 'fireToast'>;

/** Tells the user why the service refused; a refusal without a text of its own shows its code and message. */
export function fireErrorToast(uiStore: Teller, cause: unknown): void {
  const text = explainRefusal(cause);
  if (text.result === 'error.unknown')
    uiStore.fireToast(text.result, { ...text.reason, reason: text.reason });
  else uiStore.fireToast(text.result, { reason: text.reason });
}

/** For what a click asks of the service: when it fails the user learns why, and the caller as well. */
export async function orExplain<T>(uiStore: Teller, request: Promise<T>): Promise<T> {
  try {
    return await request;
  } catch (cause) {
    fireErrorToast(uiStore, cause);
    throw GenericErrorWrapper(cause);
  }
}

/** Tells the user that a camera, a microphone or a speaker didn't do as it was asked, and what to look at. */
export function fireMediaToast(uiStore: Teller, cause: unknown): void {
  // The device did its part.
  if (cause instanceof SceneRefusal || cause instanceof Unanswered) return fireErrorToast(uiStore, cause);
  if (cause instanceof AggregateError) return fireAll(uiStore, cause.errors);
  if (isUserRefusal(cause)) return uiStore.fireToast('toast.device_permission_missing');
  if (cause instanceof DeviceError) return uiStore.fireToast(`toast.${cause.device}_${cause.fault}`);
  const { message: reason } = GenericErrorWrapper(cause);
  uiStore.fireToast('toast.media_method_call_failed', { reason });
}

/** One refusal may be the answer to two questions. */
function fireAll(uiStore: Teller, causes: unknown[]): void {
  const refusal = causes.find(isUserRefusal);
  for (const cause of causes) if (cause === refusal || !isUserRefusal(cause)) fireMediaToast(uiStore, cause);
}
