import { redact } from '../base/redact';

/** Tells the page that a new version waits: the page decides when to take it. */
const announceUpdate = (): void => {
  dispatchEvent(new CustomEvent('sw.update', { bubbles: true, cancelable: true }));
};

function watch(registration: ServiceWorkerRegistration): void {
  if (registration.waiting) announceUpdate();
  registration.addEventListener('updatefound', () => {
    const worker = registration.installing;
    worker?.addEventListener('statechange', () => {
      // Without a controller this is the page's first worker, not an update.
      if (worker.state === 'installed' && navigator.serviceWorker.controller) announceUpdate();
    });
  });
}

/** Registers the script as the page's worker and doesn't wait for it. A page works without one. */
export function registerServiceWorker(script: string): void {
  if (!('serviceWorker' in navigator)) return;
  navigator.serviceWorker.register(script).then(watch, (error: unknown) => {
    console.error('Error during service worker registration:', redact(error));
  });
}
