/*
 * Drives a room's resource endpoints over HTTP in the order a client does: ask for upload
 * credentials, PUT the bytes to the pre-signed address, then post the callback body that came with
 * the credentials. `upload` runs these in one go, while the single steps stay open to a test that
 * wants to do something between them. Nothing is remembered from one call to the next but the
 * person and the room.
 */
import { readdirSync } from 'node:fs';
import path from 'node:path';
import {
  callbackUrl,
  type CallbackReply,
  type CoursewareRecord,
  type StsTokenResult,
} from '../../../src/wire/resources';
import type { Envelope } from '../../../src/wire/rest';
import type { Person } from '../../testing/person';

/** A room's cloud disk as one person reaches it, step by step and without a browser. */
export class CloudDisk {
  /**
   * The room is the person's own unless a test names another, which the same person then tries to
   * reach.
   */
  constructor(
    readonly person: Person,
    readonly room = person.room,
  ) {}

  call<T>(method: string, below: string, body?: object): Promise<Envelope<T>> {
    return this.person.call<T>(method, `edu/v1/rooms/${encodeURIComponent(this.room)}/${below}`, body);
  }

  async list(): Promise<CoursewareRecord[]> {
    return (await this.call<CoursewareRecord[]>('GET', 'resources')).data;
  }

  /** The file's name is its id too. */
  ask(name: string, size: number): Promise<Envelope<StsTokenResult>> {
    // Only the first two pieces count, so a name needs exactly one dot: "deck.pptx" gives "deck"
    // and "pptx".
    const [resourceName, ext] = name.split('.');
    // Any other extension gives undefined here, and then the request carries no conversion type.
    const type = new Map([
      ['pptx', 'dynamic'],
      ['pdf', 'static'],
    ]).get(ext!);
    return this.call('PUT', `resources/${name}/sts`, {
      resourceName,
      ext,
      size,
      conversion: type && { type },
    });
  }

  callbackUrl({ callbackHost }: StsTokenResult): string {
    return callbackUrl(callbackHost, this.person.services.host.settings.appId, this.room);
  }

  async callBack(sts: StsTokenResult): Promise<Envelope<CallbackReply>> {
    const reply = await fetch(this.callbackUrl(sts), { method: 'POST', body: sts.callbackBody });
    return (await reply.json()) as Envelope<CallbackReply>;
  }

  /** Up to the callback. Gives the first refusal, if there is one. */
  async upload(name: string, bytes: Uint8Array): Promise<Envelope<CallbackReply>> {
    const asked = await this.ask(name, bytes.length);
    // A refusal goes back before its data is touched; the later steps need the address and the
    // callback body in it.
    if (asked.code !== 0) return asked as Envelope<never>;
    await putBytes(asked.data, bytes);
    return this.callBack(asked.data);
  }

  remove(...resourceUuids: string[]): Promise<Envelope> {
    return this.call('DELETE', 'resources', { resourceUuids });
  }
}

/**
 * Needs a result that has a pre-signed address: the `!` only quiets the compiler.
 */
export const putBytes = ({ preSignedUrl }: StsTokenResult, bytes: Uint8Array): Promise<Response> =>
  fetch(preSignedUrl!, { method: 'PUT', body: Buffer.from(bytes) });

/** Every file that uploads and conversions have left in a data folder. */
export const filesIn = (dataDir: string, folders = ['storage', 'resources', 'convert']): string[] =>
  folders.flatMap((folder) =>
    readdirSync(path.join(dataDir, folder), { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map(({ name }) => `${folder}/${name}`),
  );
