import { createHash } from 'node:crypto';
import { ServerErrorCode, type ChooseServerReply } from '../../src/wire/rtc';
import type { Host } from '../host';
import { Bare, type Call, type Router } from '../http';
import type { Channels } from './channels';

/** A number from 1 to 4294967295, always the same for the same text. */
const numberOf = (text: string): number => createHash('sha256').update(text).digest().readUInt32BE() || 1;

/** Pages take a name of digits and dots for an address of the edge network; in this form it is a host. */
const hostName = (name: string): string =>
  name.replace(/^(\d+)(?=(\.\d+){3}$)/, (first) => `0x${Number(first).toString(16).toUpperCase()}`);

type Entrance = { uid: number; expires: number } | { code: ServerErrorCode };

const DAY_MS = 86_400_000;

/** Who may come in, by his token. Tests do without one and give the app id. */
function entrance(host: Host, channel: string, { key, uid, sid }: Call['body']): Entrance {
  const asked = Number(uid) || 0;
  if (host.settings.test && key === host.settings.appId)
    return { uid: asked || numberOf(String(sid)), expires: host.now() + DAY_MS };
  const opened = host.tokens.open('rtc', key);
  if ('error' in opened)
    return {
      code:
        opened.error === 'expired'
          ? ServerErrorCode.ERR_DYNAMIC_KEY_TIMEOUT
          : ServerErrorCode.ERR_NO_AUTHORIZED,
    };
  const { claims, expires } = opened;
  const isHis = claims.channel === channel && (!asked || claims.uid === asked);
  return isHis ? { uid: claims.uid, expires } : { code: ServerErrorCode.ERR_NO_AUTHORIZED };
}

function chooseServer(host: Host, channels: Channels, body: Call['body']): Partial<ChooseServerReply> {
  const channel = String(body.cname);
  const entered = entrance(host, channel, body);
  if ('code' in entered) return entered;
  const { uid, expires } = entered;
  if (channels.find(channel)?.removed.has(uid)) return { code: ServerErrorCode.K_UID_BANNED };
  const cid = numberOf(channel);
  const ticket = host.tokens.sign('ticket', { channel, uid, cid }, Math.ceil((expires - host.now()) / 1000));
  const { publicHost, port } = host.settings;
  return {
    code: 0,
    uid,
    cid,
    addresses: [{ ip: hostName(publicHost), port, ticket }],
    detail: { 8: '1', 1: '127.0.0.1', 502: '127.0.0.1' },
  };
}

/** Live streaming and relay to other channels are not there; this answer is not asked for again. */
const NO_EDGES = { code: 0, json_body: JSON.stringify({ code: 404, reason: 'not offered' }) };
/** Nor is a cloud proxy: a refusal after which pages don't ask again. */
const NO_PROXY = { code: ServerErrorCode.K_CHANNEL_NAME_EMPTY };

export function accessPoints(router: Router, host: Host, channels: Channels): void {
  router.on('POST', '/api/v1', ({ query, body }) => {
    switch (query.get('action')) {
      case 'wrtc_gateway':
        return new Bare(chooseServer(host, channels, body));
      case 'config':
        return new Bare({});
      case 'stringuid':
        return new Bare({ code: 0, uid: numberOf(String(body.string_uid)) });
      case 'uap':
        return new Bare(NO_EDGES);
      default:
        return new Bare(NO_PROXY);
    }
  });
}
