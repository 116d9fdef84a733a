/*
 * Checks the join and publish messages as plain objects, without a socket: which fields they
 * carry, which they leave out and how values are derived. The cases start from one shared join
 * info and context and override just what they are about. Some of the input comes from the global
 * SdkParameters, so these are put back after each test.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { SdkParameters, type JoinInfo } from '../../foundation';
import type { LocalTrackPublisher, OfferMessage } from '../../transport';
import { joinMessage, publishMessage } from './gateway-messages';

const JOIN: JoinInfo = {
  clientId: 'client-1',
  appId: 'app',
  sid: 'S',
  cname: 'room',
  uid: 1,
  token: 'token',
  turnServer: { mode: 'auto', servers: [] },
  cloudProxyServer: 'disabled',
};
const address = (ticket: string) => ({ ip: 'localhost', port: 1, ticket });
/**
 * The two tickets differ, so the one found in the message shows which address was picked.
 */
const apResponse = { code: 0, uid: 1, cid: 2, detail: {}, addresses: [address('one'), address('two')] };
const CONTEXT = { mode: 'live', codec: 'vp8', key: 'token', role: 'host', hasChangedGateway: false } as const;

const message = (joinInfo: Partial<JoinInfo>, urlIndex = 0) =>
  joinMessage({ ...JOIN, ...joinInfo }, { ...CONTEXT, urlIndex });

describe('joinMessage', () => {
  afterEach(() => {
    SdkParameters.REPORT_APP_SCENARIO = undefined;
    SdkParameters.ENCRYPT_AES = true;
  });

  it('shows the ticket of the gateway that it goes to', () => {
    expect(message({ apResponse }, 1).ap_response).toEqual({
      code: 0,
      uid: 1,
      cid: 2,
      detail: {},
      ticket: 'two',
    });
    // Index 2 lies beyond the two addresses, so the reply passes through whole, list included.
    expect(message({ apResponse }, 2).ap_response).toEqual(apResponse);
    const addresses = [{ ip: 'localhost', port: 1 }];
    expect(message({ apResponse: { ...apResponse, addresses } }).ap_response).not.toHaveProperty('addresses');
  });

  // 128 characters still fit and 129 make the field disappear instead of being cut. Values other
  // than text are told as JSON.
  it.each([
    ['x'.repeat(128), 'x'.repeat(128)],
    ['x'.repeat(129), undefined],
    [{ room: 1 }, '{"room":1}'],
    [undefined, undefined],
  ])('tells the scenario %j as %j', (value, text) => {
    SdkParameters.REPORT_APP_SCENARIO = value;
    expect(message({}).appScenario).toBe(text);
  });

  // A mode without a password tells nothing at all, the salt appears only when given, and
  // aes_encrypt follows the global setting.
  it.each([
    [{ aesmode: 'aes-128-gcm' }, true, {}],
    [{ aesmode: 'm', aespassword: 's' }, true, { aes_mode: 'm', aes_secret: 's', aes_encrypt: true }],
    [
      { aesmode: 'm', aespassword: 's', aessalt: 't' },
      false,
      { aes_mode: 'm', aes_secret: 's', aes_salt: 't' },
    ],
  ])('tells of the encryption %j', (joinInfo, isEncrypted, fields) => {
    SdkParameters.ENCRYPT_AES = isEncrypted;
    const told = Object.entries(message(joinInfo)).filter(([key]) => key.startsWith('aes_'));
    expect(Object.fromEntries(told)).toEqual(fields);
  });
});

describe('publishMessage', () => {
  const attributesOf = (encoderConfig?: object) => {
    const videoTrack = encoderConfig && { _encoderConfig: encoderConfig, _hints: ['SCREEN_TRACK'] };
    const connection = { pc: { ID: 1 }, videoTrack } as unknown as LocalTrackPublisher;
    return publishMessage(connection, 'high', {} as OfferMessage, CONTEXT);
  };

  // The first height counts as 480 through its max. The second video has no height and so no
  // resolution, and its lowest rate falls back to the ideal 15.
  it.each([
    [
      { width: 640, height: { max: 480 }, frameRate: 15 },
      { resolution: '640x480', maxFrameRate: 15, minFrameRate: 15 },
    ],
    [
      { width: 640, frameRate: { ideal: 15, max: 30 } },
      { maxFrameRate: 30, minFrameRate: 15 },
    ],
  ])('describes the video %j', (config, attributes) => {
    expect(attributesOf(config)).toMatchObject({ screen: true, video: true });
    // The round trip through JSON drops undefined fields such as maxVideoBW, so the comparison
    // sees what serialised text would carry.
    expect(JSON.parse(JSON.stringify(attributesOf(config).attributes))).toEqual(attributes);
  });

  it('says nothing of a video that is not there', () => {
    expect(attributesOf()).toMatchObject({ video: false, attributes: {} });
    expect(attributesOf()).not.toHaveProperty('screen');
  });
});
