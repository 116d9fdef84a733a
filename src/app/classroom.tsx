import type { ReactNode } from 'react';
import { EduManager } from '../session-core';
import { type AppStoreParams, CoreContextProvider, type Launcher } from '../stores';
import { LaunchRoot } from './LaunchRoot';

/** The desktop needs a little more than a page does. */
// eslint-disable-next-line react/rules-of-hooks -- no hook, only named like one
export const prepareDesktop = (): Promise<void> => EduManager.useDesktopEngine();

/** Everything that a class needs. Loaded when one is launched. */
export const classroomTree = (params: AppStoreParams, dom: HTMLElement, controller: Launcher): ReactNode => (
  <CoreContextProvider {...{ params, dom, controller }}>
    <LaunchRoot />
  </CoreContextProvider>
);
