/*
 * Tests the public factory object: the defaults and refusals of createClient, what its reports
 * reveal, plug-ins and the choice of areas. The reporter and SdkParameters are shared by all the
 * tests, so those that change them set them back or start from a known value.
 */
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { logger, LogLevel, SdkParameters } from '../foundation';
import { reporter } from '../foundation/reporting/event-reporter';
import { scriptHttp } from '../foundation/testing/scripted-http';
import type { AreaChoice } from './area';
import type { ClientConfig } from './config';
import { OrvanaRTC } from './factory';

beforeAll(() => logger.setLogLevel(LogLevel.NONE));

describe('createClient', () => {
  it.each([
    [undefined, { mode: 'rtc', codec: 'vp8', role: 'host', forceWaitGatewayResponse: true }],
    [{ mode: 'rtc', codec: 'h264', role: 'audience' }, { role: 'host' }],
    [
      { mode: 'live', codec: 'vp8', role: 'audience', forceWaitGatewayResponse: false },
      { role: 'audience', forceWaitGatewayResponse: false },
    ],
  ] as const)('makes of %j a client with %j', (config, wanted) => {
    // Compares only the keys named in the row. In the second row an audience in mode "rtc" still
    // becomes a host.
    expect(OrvanaRTC.createClient(config)._config).toMatchObject(wanted);
  });

  // The codec is checked before the mode, so the first row fails for its missing codec.
  it.each([
    [{ mode: 'live' }, 'config.codec can only be set as ["vp8","vp9","av1","h264"]'],
    [{ codec: 'vp8', mode: 'tv' }, 'config.mode can only be set as ["rtc","live"]'],
    [{ codec: 'vp8', mode: 'rtc', proxyServer: '' }, 'config.proxyServer'],
    [{ codec: 'vp8', mode: 'rtc', turnServer: { turnServerURL: 'relay' } }, 'username cannot be empty'],
  ])('refuses %j', (config, text) => {
    // The list may hold clients of earlier tests, so its length is compared with the one before
    // and not with 0.
    const before = reporter.clientList.length;
    const create = () => OrvanaRTC.createClient(config as ClientConfig);
    expect(create).toThrow(expect.objectContaining({ code: 'INVALID_PARAMS' }));
    expect(create).toThrow(text);
    expect(reporter.clientList).toHaveLength(before);
  });

  it('keeps the account at the relay out of the reports', () => {
    const report = vi.spyOn(reporter, 'reportApiInvoke');
    const turnServer = { turnServerURL: 'relay', username: 'anna', password: 'treasure' };
    OrvanaRTC.createClient({ mode: 'rtc', codec: 'vp8', turnServer });
    // The relay's address must appear, which proves that the report was made at all; only the
    // account may be missing.
    const told = JSON.stringify(report.mock.calls);
    expect(told).toContain('relay');
    expect(told).not.toMatch(/anna|treasure/);
  });
});

it('lets a plug-in report to a service of its own', async () => {
  const sent = scriptHttp(() => ({}));
  OrvanaRTC.loadModule({
    moduleInit({ report }) {
      // The plug-in is handed the library's own reporter, so the new address applies outside the
      // plug-in too and is cleared at the end.
      report.url = 'https://own.example/events';
      report.backupUrl = report.url;
      report.send({ type: 'WORKER_EVENT', data: { lts: 1, said: 'alone' } }, true);
      report.sendItems([{ type: 'WORKER_EVENT', data: { lts: 2, said: 'listed' } }], true);
    },
  });
  // Sending happens in the background, hence the polling. The pattern wants the address ahead of
  // both texts, and the single event before the listed one.
  await expect
    .poll(() => JSON.stringify(sent), { timeout: 15_000 })
    .toMatch(/own.example.*alone.*own.example.*listed/);
  expect(reporter.backupUrl).toBe('https://own.example/events');
  reporter.url = reporter.backupUrl = undefined;
  vi.unstubAllGlobals();
});

describe('setArea', () => {
  // Gives the refusals below a known value to compare with: after a refused choice the areas must
  // still be GLOBAL.
  beforeEach(() => OrvanaRTC.setArea('GLOBAL'));

  it.each([
    ['ASIA', ['ASIA']],
    [{ areaCode: ['ASIA', 'EUROPE'] }, ['ASIA', 'EUROPE']],
    [{ areaCode: 'GLOBAL', excludedArea: 'CHINA' }, ['OVERSEA']],
  ])('takes %j as %j', (choice, areas) => {
    OrvanaRTC.setArea(choice as AreaChoice);
    expect(SdkParameters.AREAS).toEqual(areas);
  });

  it.each([
    [['ASIA', 'MOON'], 'invalid area code'],
    [{ excludedArea: 'CHINA' }, 'area code is needed'],
    [{ areaCode: 'GLOBAL', excludedArea: 'GLOBAL' }, 'GLOBAL is an invalid excludedArea value'],
  ])('refuses %j', (choice, text) => {
    expect(() => OrvanaRTC.setArea(choice as AreaChoice)).toThrow(text);
    expect(SdkParameters.AREAS).toEqual(['GLOBAL']);
  });
});
