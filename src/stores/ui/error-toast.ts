import { ErrorTextMapper } from '../../services/error-texts';
import { GenericErrorWrapper } from '../../session-core';
import { isRefusal } from '../media/refusal';
import { DeviceError } from '../scene/device-error';
import type { UIStore } from './index';

type Teller = Pick<UIStore, 'fireToast'>;

/** Tells the user why the service refused; an unknown refusal shows its code and message. */
export function fireErrorToast(uiStore: Teller, cause: unknown): void {
  const text = ErrorTextMapper.getErrorText(GenericErrorWrapper(cause));
  if (text.result === 'error.unknown')
    uiStore.fireToast(text.result, { ...text.reason, reason: text.reason });
  else uiStore.fireToast(text.result, { reason: text.reason });
}

/** Tells the user that a camera, a microphone or a speaker didn't do as it was asked. */
export function fireMediaToast(uiStore: Teller, cause: unknown): void {
  if (cause instanceof AggregateError) return fireAll(uiStore, cause.errors);
  if (isRefusal(cause)) return uiStore.fireToast('toast.device_permission_missing');
  if (cause instanceof DeviceError) return uiStore.fireToast(`toast.${cause.device}_${cause.fault}`);
  const { message: reason } = GenericErrorWrapper(cause);
  uiStore.fireToast('toast.media_method_call_failed', { reason });
}

/** One refusal may be the answer to two questions. */
function fireAll(uiStore: Teller, causes: unknown[]): void {
  const refusal = causes.find(isRefusal);
  for (const cause of causes) if (cause === refusal || !isRefusal(cause)) fireMediaToast(uiStore, cause);
}
