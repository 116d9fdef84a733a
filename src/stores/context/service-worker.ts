import { useEffect } from 'react';
import { registerServiceWorker } from '../../services/service-worker';

/** Keeps courseware in the page's cache. The script lies beside the page. */
export function useStorageSWContext(script = './serviceWorker'): void {
  useEffect(() => registerServiceWorker(script), [script]);
}
