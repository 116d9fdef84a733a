import type { ReactNode } from 'react';
import { CoreContextProvider } from '../stores';
import type { AppController, AppStoreParams } from '../stores/contract';
import { LaunchRoot } from './LaunchRoot';

/** Everything that a class needs. Loaded when one is launched. */
export const classroomTree = (
  params: AppStoreParams,
  dom: HTMLElement,
  controller: AppController,
): ReactNode => (
  <CoreContextProvider {...{ params, dom, controller }}>
    <LaunchRoot />
  </CoreContextProvider>
);
