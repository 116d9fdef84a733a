import { redact } from '../../../base/redact';
import { GenericErrorWrapper } from '../../../session-core/errors';
import { Toast, transI18n } from '../../../ui-kit';

/** Seconds: there is a reason to read. */
const SHOWN = 5;

/** Below the header, in the middle. */
const PLACE = { top: 72, left: '50%', translate: '-50%' };

/** Says why there is no class. It stays while the launch page gives way to the home page. */
export function tellEntryFailure(error: unknown): void {
  console.error('the class could not be entered', redact(error));
  const text = transI18n('home.enter_failed', { reason: GenericErrorWrapper(error).message });
  Toast.show({ type: 'error', text, duration: SHOWN, style: PLACE });
}
