import { useBoardContext, useGlobalContext } from '../../../stores';
import { transI18n } from '../../../ui-kit';
import { logFailure } from '../../log-failure';

/** Lets a step of the cloud disk run, and says so with the text of `key` when it fails. */
export function useDiskAction() {
  const { addToast } = useGlobalContext();
  return (key: string, step: Promise<void>): void => {
    step.catch(() => addToast(transI18n(key), 'error'));
    logFailure(step);
  };
}

/** Resolves when the file is on the board. */
export function useOpening(): (id: string) => Promise<void> {
  const { openCloudResource } = useBoardContext();
  const run = useDiskAction();
  return (id) => {
    const opening = openCloudResource(id);
    run('cloud.open_failed', opening);
    return opening;
  };
}
