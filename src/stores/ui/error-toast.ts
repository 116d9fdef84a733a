import { ErrorTextMapper } from '../../services/error-texts';
import { GenericErrorWrapper } from '../../session-core';
import type { UIStore } from '../contract';

/** Tells the user why the service refused; an unknown refusal shows its code and message. */
export function fireErrorToast(uiStore: Pick<UIStore, 'fireToast'>, cause: unknown): void {
  const text = ErrorTextMapper.getErrorText(GenericErrorWrapper(cause));
  if (text.result === 'error.unknown')
    uiStore.fireToast(text.result, { ...text.reason, reason: text.reason });
  else uiStore.fireToast(text.result, { reason: text.reason });
}
