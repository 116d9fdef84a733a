import { redact } from '../../../base/redact';
import { OrvanaEduEvent } from '../../../services/enums';
import { hosts } from '../../../wire/settings';
import type { StoredLaunch } from '../home/home-store';

const report = (error: unknown) => console.error('the classroom could not be opened or left', redact(error));

/** The page has room for one classroom: the next one waits until the last has been left. */
let lastClass: Promise<unknown> = Promise.resolve();

interface Outcomes {
  onEnd: () => void;
  /** The class could not be opened. */
  onFailure: (error: unknown) => void;
}

/** Opens a class in the element; the result leaves it, however far it has come. */
export function openClass(
  element: HTMLElement,
  { appId, ...option }: StoredLaunch,
  { onEnd, onFailure }: Outcomes,
): () => void {
  let isWanted = true;
  const listener = (event: number) => {
    console.log('launch#listener ', event);
    if (event !== OrvanaEduEvent.destroyed || !isWanted) return;
    isWanted = false;
    onEnd();
  };
  const launch = async () => {
    await lastClass;
    if (!isWanted) return undefined;
    OrvanaEduSDK.config({ appId, region: option.region ?? 'CN' });
    return OrvanaEduSDK.launch(element, { ...option, recordUrl: hosts.recordPage, listener });
  };
  const room = launch();
  room.catch((error: unknown) => (isWanted ? onFailure(error) : report(error)));
  return () => {
    if (!isWanted) return;
    isWanted = false;
    lastClass = room.then(
      (handle) => handle?.destroy().catch(report),
      () => {},
    );
  };
}
