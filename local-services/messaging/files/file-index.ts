import {
  chunkCountOf,
  type FileDownloadIndexGet,
  type FileDownloadIndexRet,
  type FileUploadIndexGet,
  type FileUploadIndexSet,
  RequestCode,
  RtmLimit,
  type RtmPackets,
} from '../../../src/wire/rtm';
import type { Host } from '../../host';
import { type FileStore, UNIT } from './file-store';

/**
 * 127.0.0.1 to 127.0.0.3. Their names all lead to the one chunk server, but for a client they are three:
 * it asks them side by side, and takes one as the backup of another.
 */
const SERVERS = [0x7f000001, 0x7f000002, 0x7f000003];

const ZONE = 1;

const DIGEST_BYTES = 32;

type Reply = 'FileUploadIndexRet' | 'FileUploadIndexFin' | 'FileUploadIndexErr';
export type IndexAnswer = { [N in Reply]: [name: N, fields: Partial<RtmPackets[N]>] }[Reply];

const STORED: IndexAnswer = ['FileUploadIndexFin', { unit: UNIT, zone: ZONE }];

const refusal = (code: number): IndexAnswer => ['FileUploadIndexErr', { code }];

const hexOf = (hash: Uint8Array) => Buffer.from(hash).toString('hex');

/** Tells clients which chunk servers take a file, and which have it. */
export class FileIndex {
  constructor(
    private readonly host: Host,
    private readonly files: FileStore,
  ) {}

  beginUpload(user: string, { hash, size }: FileUploadIndexGet): IndexAnswer {
    if (hash.length !== DIGEST_BYTES || !size) return refusal(RequestCode.malformed);
    if (this.files.has(hexOf(hash), size)) return STORED;
    try {
      const fits = size <= RtmLimit.fileBytes && this.files.begin(user, hexOf(hash), size);
      return fits ? ['FileUploadIndexRet', { servers: SERVERS, unit: UNIT }] : refusal(RequestCode.overLimit);
    } catch (error) {
      return this.failure(error);
    }
  }

  async endUpload(user: string, { hash, unit }: FileUploadIndexSet): Promise<IndexAnswer> {
    try {
      return unit === UNIT && (await this.files.complete(user, hexOf(hash)))
        ? STORED
        : refusal(RequestCode.malformed);
    } catch (error) {
      return this.failure(error);
    }
  }

  /** This answer has no room for a refusal: that a file is unknown, the chunk server tells. */
  locate({ size }: FileDownloadIndexGet): Partial<FileDownloadIndexRet> {
    const length = chunkCountOf(Math.min(size, RtmLimit.fileBytes), UNIT);
    const inTurn = (first: number) =>
      Array.from({ length }, (_, index) => SERVERS[(first + index) % SERVERS.length]!);
    return { servers: inTurn(0), backups: inTurn(1), unit: UNIT };
  }

  private failure(error: unknown): IndexAnswer {
    this.host.log("a file of a message can't be stored", error);
    return refusal(RequestCode.failed);
  }
}
