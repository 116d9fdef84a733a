import { hosts } from '../../wire/settings';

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

/** A folder has one worker: ours would throw out the host's. */
async function isPlaceTaken(script: URL): Promise<boolean> {
  const scope = new URL('./', script).href;
  const present = await navigator.serviceWorker.getRegistration(scope);
  const worker = present?.active ?? present?.waiting ?? present?.installing;
  return present?.scope === scope && Boolean(worker) && worker?.scriptURL !== script.href;
}

/** The worker serves the page from its next load on. Without it the class runs from the network. */
export async function registerServiceWorker(path = './serviceWorker'): Promise<void> {
  if (!('serviceWorker' in navigator)) return;
  try {
    if (await isPlaceTaken(new URL(path, document.baseURI))) return;
    watchUpdates(await navigator.serviceWorker.register(path));
  } catch (error) {
    // A host page is free not to serve the worker.
    if (location.origin === hosts.origin) console.error('Error during service worker registration:', error);
    else console.info(`Courseware is not kept offline: this site has no worker at ${path}`);
  }
}
