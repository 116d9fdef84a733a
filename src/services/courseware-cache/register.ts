import { hosts } from '../../wire/settings';
import { CLAIM_MESSAGE } from './addresses';

/** A host page may answer it by posting `{type: "SKIP_WAITING"}` to the waiting worker. */
const announceUpdate = () =>
  window.dispatchEvent(new Event('sw.update', { bubbles: true, cancelable: true }));

function watchUpdates(registration: ServiceWorkerRegistration): void {
  if (registration.waiting) return void announceUpdate();
  registration.onupdatefound = () => {
    const worker = registration.installing;
    worker?.addEventListener('statechange', () => {
      if (worker.state === 'installed' && navigator.serviceWorker.controller) announceUpdate();
    });
  };
}

/** A page has one worker: ours would throw out the host's, also one that lies in a folder further up. */
async function isPlaceTaken(script: URL): Promise<boolean> {
  const present = await navigator.serviceWorker.getRegistration(new URL('./', script));
  const worker = present?.active ?? present?.waiting ?? present?.installing;
  return Boolean(worker) && worker?.scriptURL !== script.href;
}

/** After a first visit or a forced reload, what is downloaded would else lie unused until the next load. */
async function askToBeServed(registration: ServiceWorkerRegistration): Promise<void> {
  if (navigator.serviceWorker.controller) return;
  await navigator.serviceWorker.ready;
  registration.active?.postMessage({ type: CLAIM_MESSAGE });
}

/** Scripts that this site doesn't serve. The browser complains in red each time that it looks for one in vain. */
const missing = new Set<string>();

/** Gives whether there is a worker. Without it the class runs from the network. */
export async function bringWorker(path = './serviceWorker'): Promise<boolean> {
  if (!('serviceWorker' in navigator) || missing.has(path)) return false;
  try {
    if (await isPlaceTaken(new URL(path, document.baseURI))) return false;
    const registration = await navigator.serviceWorker.register(path);
    watchUpdates(registration);
    void askToBeServed(registration);
    return true;
  } catch (error) {
    missing.add(path);
    // A host page is free not to serve the worker.
    if (location.origin === hosts.origin) console.error('Error during service worker registration:', error);
    else console.info(`Courseware is not kept offline: this site has no worker at ${path}`);
    return false;
  }
}
