import { type ReactNode, useEffect, useState } from 'react';
import type { AppController, AppStoreParams } from '../contract';
import { AppStore } from '../root/app-store';
import { CoreContext } from './core-context';

declare global {
  /** The stores of the classroom launched last, for a look from the page's console. */
  // eslint-disable-next-line no-var
  var globalStore: AppStore | undefined;
}

interface CoreContextProviderProps {
  params: AppStoreParams;
  dom?: HTMLElement;
  controller?: AppController;
  children?: ReactNode;
}

/** Makes the stores of one launched classroom; later props don't change them. */
export function CoreContextProvider({ params, dom, controller, children }: CoreContextProviderProps) {
  const [store] = useState(() => new AppStore(params, dom, controller));
  useEffect(() => {
    globalThis.globalStore = store;
  }, [store]);
  return <CoreContext value={store}>{children}</CoreContext>;
}
