import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { observable, runInAction } from 'mobx';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { AppPlugin } from '../../stores/contract';
import { AppPluginLayer } from './AppPluginLayer';

vi.mock('../../whiteboard', () => ({
  TavlaWebSdk: {},
  DeviceType: {},
  createPlugins: {},
  ViewMode: {},
  ApplianceNames: {},
}));
const active = observable.set<AppPlugin>([], { deep: false });
const properties = observable({ left: 5 });
vi.mock('../../stores', () => ({
  useAppPluginContext: () => ({
    activeAppPlugins: active,
    contextInfo: { roomUuid: 'math4', language: 'en' },
    appPluginProperties: () => ({ ...properties }),
    onShutdownAppPlugin: () => runInAction(() => active.clear()),
  }),
}));

const timer = {
  appIdentifier: 'io.timer',
  appName: 'Timer',
  width: 258,
  height: 120,
  extAppDidLoad: vi.fn<AppPlugin['extAppDidLoad']>(),
  extAppWillUnload: vi.fn<AppPlugin['extAppWillUnload']>(),
  extAppRoomPropertiesDidUpdate: vi.fn<AppPlugin['extAppRoomPropertiesDidUpdate']>(),
};
const open = () => act(() => runInAction(() => void active.add(timer)));

beforeEach(() => void vi.clearAllMocks());
afterEach(cleanup);

it('loads an app once for each window, with the properties of that moment', () => {
  render(<AppPluginLayer />);
  open();
  act(() => runInAction(() => void (properties.left = 4)));
  fireEvent.click(screen.getByRole('button', { name: 'Cancel' }));
  expect(timer.extAppWillUnload).toHaveBeenCalledTimes(1);
  open();
  expect(timer.extAppDidLoad.mock.calls.map(([, context]) => context.properties)).toEqual([
    { left: 5 },
    { left: 4 },
  ]);
});

it('keeps the classroom when an app fails', () => {
  const report = vi.spyOn(console, 'error').mockReturnValue();
  for (const step of [timer.extAppDidLoad, timer.extAppWillUnload])
    step.mockImplementationOnce(() => {
      throw new Error('a bad app');
    });
  open();
  const { unmount } = render(<AppPluginLayer />);
  screen.getByText('Timer');
  unmount();
  expect(report).toHaveBeenCalledTimes(2);
});
