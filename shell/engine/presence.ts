import { areaNamesOf } from '../../src/session-core/media/desktop/areas';
import type { LocalTrack, OrvanaRTCClient } from '../../src/webrtc-client';
import { library } from './library';
import { Settler } from './settler';

/** What holds for every connection of one engine. */
export interface Account {
  appId: string;
  areaCode: number;
  /** Settings of the WebRTC client by name. */
  parameters: Record<string, unknown>;
  encryption?: { mode: string; key: string };
}

export interface Entry {
  channel: string;
  token: string;
  uid: number;
}

interface Surroundings {
  /** What is to be sent now. */
  tracks?(): LocalTrack[];
  /** The client exists, and is about to join. */
  follow?(client: OrvanaRTCClient): void;
  joined(uid: number): void;
  refused(error: unknown): void;
  failedToSend(error: unknown): void;
}

export const isEntry = ({ channel, uid }: Entry): boolean =>
  typeof channel === 'string' && channel !== '' && Number.isInteger(uid) && uid >= 0;

/** One stay in one channel: a client that joins at once, sends what it should, and leaves. */
export class Presence {
  // Hidden from the page's logs: it holds token and key.
  #client?: OrvanaRTCClient;
  private isIn = false;
  private isOver = false;
  private readonly sending: Settler;

  constructor(
    account: Account,
    entry: Entry,
    private readonly surroundings: Surroundings,
  ) {
    this.sending = new Settler(
      () => this.send(),
      (error) => this.isOver || surroundings.failedToSend(error),
    );
    this.join({ ...account }, entry).catch((error: unknown) => this.isOver || surroundings.refused(error));
  }

  /** None before the join is complete, and after the leave. */
  get client(): OrvanaRTCClient | undefined {
    return this.isIn ? this.#client : undefined;
  }

  /** Brings what is sent in line with what is to be sent. */
  settle(): Promise<void> {
    return this.sending.settle();
  }

  /** Also ends a join that is under way. Never rejects. */
  async leave(): Promise<void> {
    this.isOver = true;
    this.isIn = false;
    this.#client?.removeAllListeners();
    await this.#client?.leave();
  }

  private async join(account: Account, { channel, token, uid }: Entry): Promise<void> {
    const { OrvanaRTC } = await library();
    if (this.isOver) return;
    const { appId, areaCode, parameters, encryption } = account;
    OrvanaRTC.setArea(areaNamesOf(areaCode));
    for (const [name, value] of Object.entries(parameters)) OrvanaRTC.setParameter(name, value);
    const client = OrvanaRTC.createClient({ mode: 'live', codec: 'vp8', role: 'host' });
    this.#client = client;
    if (encryption) client.setEncryptionConfig(encryption.mode, encryption.key);
    client.on('connection-state-change', (state) => state === 'CONNECTED' && void this.settle());
    this.surroundings.follow?.(client);
    const joinedAs = await client.join(appId, channel, token || null, uid || null);
    if (this.isOver) return;
    this.isIn = true;
    this.surroundings.joined(joinedAs);
    await this.settle();
  }

  private async send(): Promise<void> {
    const { client } = this;
    if (!client) return;
    const wanted = () => this.surroundings.tracks?.() ?? [];
    const surplus = client.localTracks.filter((track) => !wanted().includes(track));
    if (surplus.length) await client.unpublish(surplus);
    const missing = wanted().filter((track) => !client.localTracks.includes(track));
    if (missing.length && client.connectionState === 'CONNECTED') await client.publish(missing);
  }
}
