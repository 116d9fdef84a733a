import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { observable, runInAction } from 'mobx';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
// The layer loads it on demand, which takes long the first time.
import './AppPluginHost';
import type { AppPlugin } from '../../stores';
import { AppPluginLayer } from './AppPluginLayer';

vi.mock('../../whiteboard', () => ({
  TavlaWebSdk: {},
  DeviceType: {},
  createPlugins: {},
  ViewMode: {},
  ApplianceNames: {},
  videoPlugin2: {},
  audioPlugin2: {},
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
const open = async () => {
  act(() => runInAction(() => void active.add(timer)));
  await screen.findByText('Timer');
};

beforeEach(() => void vi.clearAllMocks());
afterEach(cleanup);

it('loads an app once for each window, with the properties of that moment', async () => {
  render(<AppPluginLayer />);
  await open();
  act(() => runInAction(() => void (properties.left = 4)));
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  expect(timer.extAppWillUnload).toHaveBeenCalledTimes(1);
  await open();
  expect(timer.extAppDidLoad.mock.calls.map(([, context]) => context.properties)).toEqual([
    { left: 5 },
    { left: 4 },
  ]);
});

it('keeps the classroom when an app fails', async () => {
  const report = vi.spyOn(console, 'error').mockReturnValue();
  for (const step of [timer.extAppDidLoad, timer.extAppWillUnload])
    step.mockImplementationOnce(() => {
      throw new Error('a bad app');
    });
  const { unmount } = render(<AppPluginLayer />);
  await open();
  unmount();
  expect(report).toHaveBeenCalledTimes(2);
});
