import { startTextWorker } from '../../base/text-worker';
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

const LOOK = `onmessage = async ({ data }) => {
  const reply = await fetch(data, { signal: AbortSignal.timeout(10_000) }).catch(() => null);
  postMessage(!reply || (reply.ok && /javascript/.test(reply.headers.get('Content-Type'))));
}`;

/**
 * False when the site has no such script. Browsers write a registration in vain into the page's console in
 * red, and a page's own request too, but not what a worker asks for.
 */
async function hasScript(script: URL): Promise<boolean> {
  const worker = location.origin === hosts.origin ? undefined : startTextWorker(LOOK);
  if (!worker) return true;
  const answer = await new Promise<boolean>((resolve) => {
    worker.onmessage = ({ data }) => resolve(data as boolean);
    worker.onerror = () => resolve(true);
    worker.postMessage(script.href);
  });
  worker.terminate();
  return answer;
}

/** Scripts that this site doesn't serve: a page is told once. */
const missing = new Set<string>();

/** Gives whether there is a worker. Without it the class runs from the network. */
export async function bringWorker(path = './serviceWorker'): Promise<boolean> {
  if (!('serviceWorker' in navigator) || missing.has(path)) return false;
  const script = new URL(path, document.baseURI);
  try {
    if (await isPlaceTaken(script)) return false;
    if (!(await hasScript(script))) throw new Error('there is no such script');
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
