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

export function useOpening(): (id: string) => void {
  const { openCloudResource } = useBoardContext();
  const run = useDiskAction();
  return (id) => run('cloud.open_failed', openCloudResource(id));
}
