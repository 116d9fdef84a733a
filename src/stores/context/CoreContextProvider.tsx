import { type ReactNode, useState } from 'react';
import { AppStore, type Launcher } from '../root/app-store';
import type { AppStoreParams } from '../root/params';
import { CoreContext } from './core-context';

declare global {
  /** The stores of the classroom launched last, for a look from the page's console. */
  // eslint-disable-next-line no-var
  var globalStore: AppStore | undefined;
}

interface CoreContextProviderProps {
  params: AppStoreParams;
  dom?: HTMLElement;
  controller?: Launcher;
  children?: ReactNode;
}

/** Makes the stores of one launched classroom; later props don't change them. */
export function CoreContextProvider({ params, dom, controller, children }: CoreContextProviderProps) {
  const [store] = useState(() => (globalThis.globalStore = new AppStore(params, dom, controller)));
  return <CoreContext value={store}>{children}</CoreContext>;
}
