import { useEffect } from 'react';
import { registerServiceWorker } from '../../services/courseware-cache';

/** Brings in the worker that answers for downloaded courseware. The class goes on without it. */
export function useStorageSWContext(script = './serviceWorker'): void {
  useEffect(() => void registerServiceWorker(script), [script]);
}
