import { createHmac, timingSafeEqual } from 'node:crypto';
import type { Role } from '../src/wire/rest';

/** What each kind of token says. It says who somebody is, not what he may do now. */
export interface Claims {
  /** One that names a room or a role opens no other. With a `name` the user can't choose his own. */
  rtm: { user: string; room?: string; role?: Role; name?: string };
  user: { room: string; user: string };
  rtc: { channel: string; uid: number };
  ticket: { user?: string; instance?: string; channel?: string; uid?: number; cid?: number };
  /** With `relayFor`, a uid of the channel, it opens his relay; without, live streaming. */
  worker: { channel: string; relayFor?: number };
  board: { room: string; user: string; role?: Role };
  task: { task: string };
  put: { key: string };
  /** Reads a board's past, and doesn't open the board itself. */
  replay: { room: string; user: string };
}
export type Kind = keyof Claims;

/** The classroom never asks for another one, so a day is the shortest sound life. */
const DAY_SECONDS = 86_400;

export class Tokens {
  constructor(
    private readonly secret: Buffer,
    private readonly now: () => number = Date.now,
  ) {}

  sign<K extends Kind>(kind: K, claims: Claims[K], seconds = DAY_SECONDS): string {
    const record = { ...claims, k: kind, e: Math.floor(this.now() / 1000) + seconds };
    const body = Buffer.from(JSON.stringify(record)).toString('base64url');
    return `${body}.${this.mac(body)}`;
  }

  open<K extends Kind>(
    kind: K,
    token: unknown,
  ): { claims: Claims[K]; expires: number } | { error: 'bad' | 'expired' } {
    if (typeof token !== 'string') return { error: 'bad' };
    const [body = '', signature = ''] = token.split('.');
    const given = Buffer.from(signature);
    const wanted = Buffer.from(this.mac(body));
    if (given.length !== wanted.length || !timingSafeEqual(given, wanted)) return { error: 'bad' };
    const claims = JSON.parse(Buffer.from(body, 'base64url').toString()) as Claims[K] & {
      k: Kind;
      e: number;
    };
    if (claims.k !== kind) return { error: 'bad' };
    if (claims.e < this.now() / 1000) return { error: 'expired' };
    return { claims, expires: claims.e * 1000 };
  }

  private mac(text: string): string {
    return createHmac('sha256', this.secret).update(text).digest('base64url');
  }
}
