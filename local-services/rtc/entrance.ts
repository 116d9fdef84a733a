import { createHash } from 'node:crypto';
import { ServerErrorCode } from '../../src/wire/rtc';
import type { Host } from '../host';
import { numberIn, textIn } from '../plain';
import type { Channels } from './channels';
import type { Message } from './request';

/** A number from 1 to 4294967295, always the same for the same text. */
export const numberOf = (text: string): number =>
  createHash('sha256').update(text).digest().readUInt32BE() || 1;

/** Pages take a name of digits and dots for an address of the edge network; in this form it is a host. */
export const hostName = (name: string): string =>
  name.replace(/^(\d+)(?=(\.\d+){3}$)/, (first) => `0x${Number(first).toString(16).toUpperCase()}`);

/** The right to be in a channel under this uid, until `expires`. */
export interface Admission {
  channel: string;
  uid: number;
  expires: number;
}
type Entrance = Admission | { code: ServerErrorCode };

const DAY_MS = 86_400_000;

/** Tests do without a token and give the app id. */
function byToken(host: Host, { cname, key, uid, sid }: Message): Entrance {
  const channel = textIn(cname);
  const asked = numberIn(uid) || 0;
  if (host.settings.test && key === host.settings.appId)
    return { channel, uid: asked || numberOf(textIn(sid)), expires: host.now() + DAY_MS };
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
  return isHis ? { channel, uid: claims.uid, expires } : { code: ServerErrorCode.ERR_NO_AUTHORIZED };
}

/** Who may come into the channel `cname`, by his token `key`. With `uid` 0 the token says who he is. */
export function entrance(host: Host, channels: Channels, asked: Message): Entrance {
  const entered = byToken(host, asked);
  return 'code' in entered || !channels.hasRemoved(entered)
    ? entered
    : { code: ServerErrorCode.K_UID_BANNED };
}
