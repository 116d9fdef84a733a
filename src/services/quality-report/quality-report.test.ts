/*
 * Runs the report service against local services and reads back what they received. `beforeAll`
 * points the shared reporter at their address, and each test then gives it a user, because that
 * state outlives a test. The payloads are decoded with a schema written out here, so a change of
 * field numbers in the encoder shows up as a mismatch.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Running } from '../../../local-services/main';
import { startServices } from '../../../local-services/testing/services';
import { digest } from '../../wire/digest';
import { ProtoSchema } from '../../wire/proto';
import type { TallyoReportEnvelope } from '../../wire/report-envelope';
import { globalConfigs } from '../global-configs';
import { qualityReportService as reports } from './index';

/** As the receiver has it. */
const receiver = new ProtoSchema(`message Event {
  int64 lts = 1; int32 vid = 2; string ver = 3; string scenario = 4; int32 errorCode = 5; string uid = 6;
  string userName = 7; int64 streamUid = 8; string streamSuid = 9; string role = 10; string streamSid = 11;
  string rtmSid = 12; string roomId = 13;
}`);

/**
 * `streamUid` is the largest unsigned 32-bit number. It would not fit an int32 field and has to
 * survive as int64.
 */
const user = {
  vid: 7,
  ver: '1.1.0',
  scenario: 'small',
  uid: 'amy2',
  userName: '艾米',
  streamUid: 4_294_967_295,
  streamSuid: 's',
  role: 'audience',
  streamSid: 'sid',
  rtmSid: 'rtm',
  roomId: 'math4',
};

let services: Running;
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  services = await startServices();
  // Possible only after the start, which yields the address. The 3 differs from both default
  // marks, so finding it in an envelope proves that this configuration was used.
  globalConfigs.setReportConfig({ sdkDomain: services.address, qos: 3 });
});
afterAll(() => services.close());

const arrived = () =>
  (services.host.control.receivedSince('telemetry', 0) as { record: TallyoReportEnvelope }[]).map(
    ({ record }) => record,
  );

test('the five reports arrive signed and decode, also when they are sent at once', async () => {
  const lts = 1_700_000_000_000;
  // A copy, since the reporter writes into the object that it is given.
  reports.initReportUserParams({ ...user });
  // All five start before any is encoded. If they shared one record, each would arrive with the
  // values of the last: `lts + 4` and -4.
  await Promise.all([
    reports.reportViruzUserJoin(lts, 0),
    reports.reportViruzUserQuit(lts + 1, -1),
    reports.reportViruzUserReconnect(lts + 2, -2),
    reports.reportScreenShareStart(lts + 3, -3),
    reports.reportScreenShareEnd(lts + 4, -4),
  ]);
  // Arrival order isn't fixed. The ids rise in the order of the calls above, so after sorting,
  // index 2 is the reconnect with `lts + 2` and -2.
  const envelopes = arrived().toSorted((a, b) => a.id - b.id);
  expect(envelopes.map(({ id }) => id)).toEqual([9012, 9013, 9014, 9017, 9019]);
  for (const [index, { src, qos, payload, ts, sign }] of envelopes.entries()) {
    expect([src, qos, sign]).toEqual(['viruz', 3, digest(`payload=${payload}&src=viruz&ts=${ts}`)]);
    expect(Math.abs(ts - Date.now() / 1000)).toBeLessThan(60);
    // 64-bit fields decode as bigint. `0 - index` gives 0 for the first event, where `-index`
    // would give -0, which `toEqual` tells apart from 0.
    const event = { ...user, streamUid: 4_294_967_295n, lts: BigInt(lts + index), errorCode: 0 - index };
    expect(receiver.decode('Event', Buffer.from(payload, 'base64'))).toEqual(event);
  }
});

test('nothing is sent without a user, or for a record that the receiver would misread', async () => {
  // Reports of earlier tests are still counted, so only the difference matters.
  const before = arrived().length;
  reports.initReportUserParams({ ...user, uid: '' });
  expect(await reports.reportViruzUserJoin(1, 0)).toBeUndefined();
  // The cast gets a wrong type past the compiler, to reach the check at run time.
  reports.initReportUserParams({ ...user, vid: '7' as never });
  await expect(reports.reportViruzUserJoin(1, 0)).rejects.toThrow('vid: integer expected');
  reports.initReportUserParams({ ...user, role: 2 as never });
  await expect(reports.reportViruzUserJoin(1, 0)).rejects.toThrow('role: string expected');
  expect(arrived()).toHaveLength(before);
});

test('only the text "0" is a success', async () => {
  reports.initReportUserParams({ ...user });
  // The reply has a numeric 0 and no `message`, so the error has to take its text from `msg`.
  services.host.control.stage({
    match: 'POST /v2/report',
    body: { code: 0, msg: 'a number' },
    delay: 0,
    times: 1,
  });
  await expect(reports.reportViruzUserQuit(1, 0)).rejects.toThrow('a number');
});
