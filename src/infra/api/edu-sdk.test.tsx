import { screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { BizLogger } from '../../services/biz-logger';
import { controllerRegistry } from './controller';
import { OrvanaEduSDK } from './edu-sdk';
import type { LaunchOption } from './launch-option';

const classroom = vi.hoisted(() => ({ Page: () => null as unknown as React.ReactNode }));
vi.mock('../../app/classroom', () => ({ classroomTree: () => <classroom.Page /> }));

const APP_ID = '0123456789abcdef0123456789abcdef';
const listener = vi.fn<(event: number) => unknown>();
const element = document.body.appendChild(document.createElement('div'));
const option: LaunchOption = {
  userUuid: 'a/b,c',
  userName: 'amy',
  roomUuid: 'math4',
  roomName: 'math',
  roleType: 2,
  roomType: 4,
  pretest: false,
  language: 'en',
  courseWareList: [],
  rtmToken: 'token',
  listener,
};
const launch = (change: object = {}) => OrvanaEduSDK.launch(element, { ...option, ...change });

/** The service's answer to the request for the client configuration. */
let answer: () => Promise<Response>;
const configuration = { pennet: { appId: 'local/classroom', oss: {} } };

beforeEach(() => {
  BizLogger.setLogLevel(false);
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false);
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  classroom.Page = () => <p>the class</p>;
  answer = async () => Response.json({ code: 0, msg: 'Success', ts: 1, data: configuration });
  vi.stubGlobal('fetch', () => answer());
  listener.mockReset();
  OrvanaEduSDK.config({ appId: APP_ID });
});
afterEach(async () => {
  if (controllerRegistry.appController.isInitialized) await controllerRegistry.getAppClassRoom().destroy();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it.each([
  [{ appId: APP_ID.slice(1) }, 'appId parameter is invalid'],
  [{ appId: 12 }, 'appId parameter cannot be empty'],
  [{}, 'config parameter cannot be empty'],
])('refuses the configuration %j', (config, message) => {
  expect(() => OrvanaEduSDK.config(config as { appId: string })).toThrow(message);
});

it('names the slip of a selector in place of the element', async () => {
  await expect(OrvanaEduSDK.launch('#classroom' as never, option)).rejects.toThrow('should be an element');
});

it('names the slip of a launch before the configuration', async () => {
  vi.resetModules();
  const unconfigured = (await import('./edu-sdk')).OrvanaEduSDK;
  await expect(unconfigured.launch(element, option)).rejects.toThrow('config should be called before launch');
});

it.each<[object, string]>([
  [{ pretest: undefined }, 'pretest parameter is invalid should be boolean'],
  [{ roleType: '1' }, 'roleType parameter is invalid should be number'],
  [{ roleType: NaN }, 'NaN, roleType parameter is invalid'],
  [{ roomType: 1 }, '1, roomType parameter is invalid'],
  [{ language: 'fr' }, 'fr language is not supported'],
  [{ listener: null }, 'listener parameter is invalid cannot be empty'],
  [{ listener: {} }, 'listener parameter should be a function'],
  [{ roomName: '' }, 'roomName parameter cannot be empty'],
  [{ userUuid: 'a b' }, 'userUuid parameter is invalid'],
  [{ roomUuid: '数学' }, 'roomUuid parameter is invalid'],
  [{ courseWareList: undefined }, 'courseWareList parameter should be valid array'],
  [{ personalCourseWareList: 'a' }, 'personalCourseWareList parameter should be valid array'],
  [{ rtmToken: undefined }, 'rtmToken parameter cannot be empty'],
  [{ startTime: '2026-12-24T10:00' }, 'startTime parameter should be a number'],
  [{ courseWareList: ['cake.png'] }, 'courseWareList parameter should be a list of records'],
  [{ extApps: {} }, 'extApps parameter should be a list of records'],
  // The first broken rule is told.
  [{ roomName: '', roleType: 9 }, '9, roleType parameter is invalid'],
])('refuses a launch with %j', async (change, message) => {
  await expect(launch(change)).rejects.toThrow(message);
  expect(listener).not.toHaveBeenCalled();
  await launch({ personalCourseWareList: null });
  expect(listener.mock.calls).toEqual([[1]]);
});

it('asks the private service of an installation, and survives parameters that are none', async () => {
  const ask = vi.fn<(url: string) => Promise<Response>>(() => answer());
  vi.stubGlobal('fetch', ask);
  OrvanaEduSDK.setParameters('{"edu.apiUrl":"https://%region%.school.example"}');
  for (const text of ['null', '{']) OrvanaEduSDK.setParameters(text);
  OrvanaEduSDK.config({ appId: APP_ID, region: 'EU' });
  await launch();
  expect(ask.mock.calls[0]?.[0]).toBe(`https://eu.school.example/edu/apps/${APP_ID}/v2/client/configs`);
});

describe('a classroom', () => {
  it('is there when the host hears of it, goes on its call and can be launched again', async () => {
    const shown: unknown[] = [];
    listener.mockImplementation(() => shown.push(element.textContent));
    const room = await launch();
    await expect(launch()).rejects.toThrow('already launched');
    await room.destroy();
    await launch();
    expect(listener.mock.calls.flat()).toEqual([1, 2, 1]);
    expect(shown).toEqual(['the class', '', 'the class']);
  });

  it('ends once, and never the next one, however often its handle is called', async () => {
    const room = await launch();
    let release = () => {};
    const isReleased = new Promise<void>((resolve) => (release = resolve));
    controllerRegistry.appController.bindStoreDestroy(() => isReleased);
    const calls = [room.destroy(), room.destroy()];
    release();
    await calls[0];
    await launch();
    await Promise.all([...calls, room.destroy()]);
    expect(listener.mock.calls.flat()).toEqual([1, 2, 1]);
    expect(screen.getByText('the class')).toBeTruthy();
  });

  it('takes a newer token as long as it is there', async () => {
    const room = await launch();
    const renew = vi.fn<() => Promise<void>>(async () => {});
    controllerRegistry.appController.bindTokenRenewal(renew);
    await room.renewToken('new');
    await room.destroy();
    await expect(room.renewToken('late')).rejects.toThrow('no classroom');
    expect(renew).toHaveBeenCalledExactlyOnceWith('new');
  });

  it('keeps a second launch out while the first one waits', async () => {
    const first = launch();
    await expect(launch()).rejects.toThrow('already launched');
    await first;
    expect(screen.getByText('the class')).toBeTruthy();
  });

  it('ends when its screens break down, and can be launched again', async () => {
    let breakDown = () => {};
    classroom.Page = () => {
      const [isBroken, setBroken] = useState(false);
      breakDown = () => setBroken(true);
      if (isBroken) throw new Error('a widget');
      return <p>the class</p>;
    };
    await launch();
    breakDown();
    await vi.waitFor(() => expect(listener.mock.calls.flat()).toEqual([1, 2]));
    await launch();
  });

  it('survives a move of its element, and ends when the page has dropped that', async () => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    await launch();
    element.remove();
    vi.advanceTimersByTime(5000);
    document.body.append(element);
    vi.advanceTimersByTime(60_000);
    expect(listener.mock.calls.flat()).toEqual([1]);
    element.remove();
    vi.advanceTimersByTime(10_000);
    await vi.waitFor(() => expect(listener.mock.calls.flat()).toEqual([1, 2]));
    expect(vi.getTimerCount()).toBe(0);
    document.body.append(element);
    vi.useRealTimers();
  });

  it('keeps its handle when the listener of the host throws', async () => {
    listener.mockImplementation(() => {
      throw new Error('the host is confused');
    });
    await (await launch()).destroy();
    expect(screen.queryByText('the class')).toBeNull();
  });

  it('stays when its stores cannot be released', async () => {
    const room = await launch();
    controllerRegistry.appController.bindStoreDestroy(() => Promise.reject(new Error('no line')));
    await expect(room.destroy()).rejects.toThrow('no line');
    expect(screen.getByText('the class')).toBeTruthy();
    controllerRegistry.appController.bindStoreDestroy(async () => {});
  });
});

describe('a launch that fails', () => {
  it.each<[string, () => void, object]>([
    [
      'the service refuses',
      () => (answer = async () => Response.json({ code: 20401000, msg: 'expired', ts: 1 })),
      { errCode: '20401000' },
    ],
    [
      'the services are away',
      () => (answer = () => Promise.reject(new TypeError('Failed to fetch'))),
      { message: expect.stringMatching(/services don't answer at https?:/) },
    ],
    [
      'the page cannot be drawn',
      () => {
        classroom.Page = () => {
          throw new Error('no store');
        };
      },
      { message: 'no store' },
    ],
  ])('rejects and makes way for the next one when %s', async (_, breakIt, error) => {
    breakIt();
    await expect(launch()).rejects.toMatchObject(error);
    expect(listener).not.toHaveBeenCalled();
    expect(controllerRegistry.appController.hasCalled).toBe(false);
    expect(element.childElementCount).toBe(0);
  });
});
