import { mkdirSync, renameSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import path from 'node:path';
import type { OssCredentials } from '../../../src/wire/resources';
import { httpBase } from '../../../src/wire/scheme';
import { readIfThere, replaceFile } from '../../data-folder';
import type { Host } from '../../host';
import { accessDenied } from './failure';
import { Grant, type Terms } from './grant';

/** How long a permission to upload holds, and so how long an upload may take. */
export const GRANT_SECONDS = 3600;

export const BUCKET = 'classroom';

/** Keys are made here: nothing else may name a file. */
const KEY = /^[0-9a-f]{32}$/;

/** Both ways to use one permission. Hand out one of them. */
interface Permission {
  key: string;
  /** Names the key; its holder may store the file. */
  token: string;
  preSignedUrl: string;
  oss: OssCredentials;
}

/** Uploaded files. A file is written once, under a permission, and is there whole or not at all. */
export class Storage {
  private readonly folder: string;
  private readonly incoming: string;
  private readonly grants = new Map<string, Grant>();

  constructor(private readonly host: Host) {
    this.folder = path.join(host.settings.dataDir, 'storage');
    this.incoming = path.join(this.folder, 'incoming');
    // Permissions end with their process, so nobody will finish these.
    rmSync(this.incoming, { recursive: true, force: true });
    mkdirSync(this.incoming, { recursive: true });
  }

  get origin(): string {
    const { publicHost, port } = this.host.settings;
    return httpBase(`${publicHost}:${port}`);
  }

  urlOf(key: string): string {
    return `${this.origin}/storage/${key}`;
  }

  fileOf(key: string): string {
    return path.join(this.folder, key);
  }

  /** Null when no such file is stored. */
  typeOf(key: string): string | null {
    return KEY.test(key) ? (readIfThere(`${this.fileOf(key)}.type`)?.toString() ?? null) : null;
  }

  permit(terms: Terms): Permission {
    const grant = new Grant(this.incoming, terms, this.host.now() + GRANT_SECONDS * 1000);
    const { key } = grant;
    this.grants.set(key, grant);
    const token = this.host.tokens.sign('put', { key }, GRANT_SECONDS);
    const oss: OssCredentials = {
      ossKey: `storage/${key}`,
      accessKeyId: `STS.${key}`,
      accessKeySecret: grant.secret,
      securityToken: token,
      bucketName: BUCKET,
      ossEndpoint: this.origin,
    };
    return { key, token, preSignedUrl: `${this.urlOf(key)}?t=${token}`, oss };
  }

  /** The key that a token names; null when it is wrong or has expired. */
  keyOf(token: unknown): string | null {
    const opened = this.host.tokens.open('put', token);
    return 'error' in opened ? null : opened.claims.key;
  }

  grantFor(key: string, token: unknown): Grant {
    const grant = this.grants.get(key);
    if (!grant || this.keyOf(token) !== key) throw accessDenied();
    return grant;
  }

  /** Uses the permission up: what the service has checked can't be replaced afterwards. */
  async store(grant: Grant, file: string): Promise<void> {
    try {
      if (!this.grants.delete(grant.key)) throw accessDenied();
      renameSync(file, this.fileOf(grant.key));
      replaceFile(`${this.fileOf(grant.key)}.type`, grant.terms.contentType);
    } finally {
      await grant.discardAll();
    }
  }

  /** Deletes the file, or withdraws the permission for it. */
  async remove(key: string): Promise<void> {
    const grant = this.grants.get(key);
    this.grants.delete(key);
    await grant?.discardAll();
    await rm(`${this.fileOf(key)}.type`, { force: true });
    await rm(this.fileOf(key), { force: true });
  }

  /** Forgets the permissions that have expired, with their parts. */
  async tidy(): Promise<void> {
    const expired = [...this.grants.values()].filter(({ expires }) => expires < this.host.now());
    await Promise.all(expired.map(({ key }) => this.remove(key)));
  }
}
