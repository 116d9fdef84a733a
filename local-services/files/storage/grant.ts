import { randomBytes, randomUUID } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import path from 'node:path';
import { tooLarge } from './failure';
import { chunksOf, receive, type Received } from './receive';

export interface Terms {
  maxBytes: number;
  /** The type under which the file is served, whatever the sender calls it. */
  contentType: string;
  /** Whom the OSS interface tells of the file. It calls no other address. `answer` may throw a `Refusal`. */
  callback: { url: string; answer(body: Record<string, unknown>): unknown };
}

/** The permission to store one file, and what has come of it so far. */
export class Grant {
  readonly key = randomBytes(16).toString('hex');
  /** Signs the requests of the OSS interface. */
  readonly secret = randomBytes(24).toString('base64url');
  /** An upload in parts, by their numbers. */
  multipart?: { id: string; parts: Map<number, Received> };
  private readonly folder: string;
  /** Bytes on disk or on their way there: requests side by side share one allowance. */
  private taken = 0;

  constructor(
    incoming: string,
    readonly terms: Terms,
    readonly expires: number,
  ) {
    this.folder = path.join(incoming, this.key);
  }

  /** A file that isn't stored yet. */
  newFile(): string {
    mkdirSync(this.folder, { recursive: true });
    return path.join(this.folder, randomUUID());
  }

  /** Takes the body of a request: the whole file, or a part. */
  async receive(request: IncomingMessage): Promise<Received> {
    const { maxBytes } = this.terms;
    if (this.taken + Number(request.headers['content-length'] ?? 0) > maxBytes) throw tooLarge();
    let own = 0;
    const chunks = chunksOf(request, (bytes) => {
      own += bytes;
      return (this.taken += bytes) <= maxBytes;
    });
    try {
      return await receive(chunks, this.newFile(), request.headers['content-md5']?.toString());
    } catch (error) {
      this.taken -= own;
      throw error;
    }
  }

  async discard({ file, size }: Received): Promise<void> {
    this.taken -= size;
    await rm(file, { force: true });
  }

  discardAll(): Promise<void> {
    // A request may be putting a file there at this moment.
    return rm(this.folder, { recursive: true, force: true, maxRetries: 3 });
  }
}
