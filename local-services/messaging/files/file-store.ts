import { createHash, randomUUID } from 'node:crypto';
import {
  createReadStream,
  existsSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { open } from 'node:fs/promises';
import path from 'node:path';
import { chunkBytes, chunkCountOf } from '../../../src/wire/rtm';
import { makeFolder } from '../../data-folder';
import type { Host } from '../../host';

/** Chunks of 1 MiB. */
export const UNIT = 32;
const CHUNK_BYTES = chunkBytes(UNIT);

/** A file takes at least this much of the room, so that their number is bounded, too. */
const LEAST_BYTES = 100_000;

/** A client uploads one file at a time; what it has given up must not push others' files out. */
const UPLOADS_PER_USER = 3;

const PART = '.part';

interface Entry {
  path: string;
  size: number;
  /** Only while it is uploaded: the chunks that have come. */
  received?: Set<number>;
  user?: string;
  writing?: Promise<void>;
  /** The check at the end of an upload; both sockets ask for it. */
  closing?: Promise<boolean>;
}

/** Each user fills a file of his own: nobody can spoil another's upload. */
const uploadKey = (user: string, hash: string) => `${hash} ${user}`;

const roomOf = (size: number) => Math.max(size, LEAST_BYTES);

const lengthOf = ({ size }: Entry, index: number): number =>
  Number.isInteger(index) && index >= 0 ? Math.min(CHUNK_BYTES, size - index * CHUNK_BYTES) : 0;

/** The files of file messages, each under its SHA-256 in hex. The longest unused give way to new ones. */
export class FileStore {
  private readonly folder: string;
  /** Whole files and uploads, the longest unused first. */
  private readonly entries = new Map<string, Entry>();

  constructor(private readonly host: Host) {
    this.folder = path.join(host.settings.dataDir, 'chunks');
    const found = (existsSync(this.folder) ? readdirSync(this.folder) : []).map((name) => {
      const file = path.join(this.folder, name);
      return { name, file, stat: statSync(file) };
    });
    for (const { name, file, stat } of found.sort((a, b) => a.stat.mtimeMs - b.stat.mtimeMs)) {
      if (name.endsWith(PART)) rmSync(file);
      else this.entries.set(name, { path: file, size: stat.size });
    }
  }

  has(hash: string, size: number): boolean {
    return this.use(hash)?.size === size;
  }

  /** Makes room for an upload, or finds the one that was begun. False when it can never fit. */
  begin(user: string, hash: string, size: number): boolean {
    const key = uploadKey(user, hash);
    if (this.use(key)?.size === size) return true;
    this.remove(key);
    const own = [...this.entries].filter(([, entry]) => entry.user === user);
    if (own.length >= UPLOADS_PER_USER) this.remove(own[0]![0]);
    if (!this.makeRoom(roomOf(size))) return false;
    makeFolder(this.folder);
    const file = path.join(this.folder, randomUUID() + PART);
    writeFileSync(file, '');
    this.entries.set(key, { path: file, size, user, received: new Set() });
    return true;
  }

  /** False when no upload waits for such a chunk. */
  async write(user: string, hash: string, index: number, bytes: Uint8Array): Promise<boolean> {
    const upload = this.use(uploadKey(user, hash));
    if (!upload?.received || !bytes.length || bytes.length !== lengthOf(upload, index)) return false;
    // One after the other, and each only once: a file that was checked must stay what it was.
    const written = (upload.writing ?? Promise.resolve()).then(async () => {
      if (upload.received!.has(index)) return;
      await writeAt(upload.path, bytes, index * CHUNK_BYTES);
      upload.received!.add(index);
    });
    upload.writing = written.catch(() => {});
    await written;
    return true;
  }

  /** Whether the file is there now: all chunks have come, and together they have the digest. */
  async complete(user: string, hash: string): Promise<boolean> {
    const key = uploadKey(user, hash);
    const upload = this.use(key);
    if (!upload) return this.entries.has(hash);
    if (upload.received?.size !== chunkCountOf(upload.size, UNIT)) return false;
    return (upload.closing ??= this.close(key, upload, hash));
  }

  async read(hash: string, index: number): Promise<Buffer | null> {
    const entry = this.use(hash);
    if (!entry || lengthOf(entry, index) <= 0) return null;
    const file = await open(entry.path);
    try {
      const length = lengthOf(entry, index);
      const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, index * CHUNK_BYTES);
      return buffer.subarray(0, bytesRead);
    } finally {
      await file.close();
    }
  }

  private async close(key: string, upload: Entry, hash: string): Promise<boolean> {
    const isTrue = (await digestOf(upload.path).catch(() => null)) === hash;
    // It has given way meanwhile.
    if (this.entries.get(key) !== upload) return false;
    if (isTrue) {
      const file = path.join(this.folder, hash);
      renameSync(upload.path, file);
      this.entries.set(hash, { path: file, size: upload.size });
    }
    this.remove(key);
    return isTrue;
  }

  private use(key: string): Entry | undefined {
    const entry = this.entries.get(key);
    if (!entry) return undefined;
    this.entries.delete(key);
    this.entries.set(key, entry);
    return entry;
  }

  private makeRoom(wanted: number): boolean {
    const room = this.host.settings.chunkStoreMb * 1_000_000;
    if (wanted > room) return false;
    let taken = [...this.entries.values()].reduce((sum, { size }) => sum + roomOf(size), 0);
    for (const [key, { size }] of this.entries) {
      if (taken + wanted <= room) break;
      this.remove(key);
      taken -= roomOf(size);
    }
    return true;
  }

  private remove(key: string): void {
    const entry = this.entries.get(key);
    if (entry) rmSync(entry.path, { force: true });
    this.entries.delete(key);
  }
}

async function writeAt(name: string, bytes: Uint8Array, position: number): Promise<void> {
  const file = await open(name, 'r+');
  try {
    await file.write(bytes, 0, bytes.length, position);
  } finally {
    await file.close();
  }
}

async function digestOf(name: string): Promise<string> {
  const digest = createHash('sha256');
  for await (const bytes of createReadStream(name)) digest.update(bytes as Buffer);
  return digest.digest('hex');
}
