import { existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import type { ConversionStatus } from '../../../src/wire/conversion';
import { readIfThere, replaceFile } from '../../data-folder';

/** Tasks are named by us: nothing else may name a file. */
const TASK_UUID = /^[0-9a-f]{32}$/;

/** An office program that was just killed may still put a file down. */
const WHOLLY = { recursive: true, force: true, maxRetries: 3 };

/** Conversions on disk: a record for each task, the work in hand, and the packages that the CDN serves. */
export class Shelf {
  readonly packages: string;
  private readonly tasks: string;
  private readonly work: string;

  constructor(folder: string) {
    this.packages = path.join(folder, 'packages');
    this.tasks = path.join(folder, 'tasks');
    this.work = path.join(folder, 'work');
    for (const made of [this.packages, this.tasks, this.work]) mkdirSync(made, { recursive: true });
    for (const left of readdirSync(this.work)) rmSync(path.join(this.work, left), WHOLLY);
  }

  read(uuid: string): ConversionStatus | undefined {
    const record = TASK_UUID.test(uuid) && readIfThere(this.recordOf(uuid));
    return record ? (JSON.parse(record.toString()) as ConversionStatus) : undefined;
  }

  has(uuid: string): boolean {
    return TASK_UUID.test(uuid) && existsSync(this.recordOf(uuid));
  }

  write(status: ConversionStatus): void {
    replaceFile(this.recordOf(status.uuid), JSON.stringify(status));
  }

  /** Lends an empty folder, and clears it away afterwards. */
  async withWorkFolder<T>(uuid: string, use: (folder: string) => Promise<T>): Promise<T> {
    const folder = path.join(this.work, uuid);
    await mkdir(folder);
    try {
      return await use(folder);
    } finally {
      await rm(folder, WHOLLY);
    }
  }

  /** Nothing half-made is ever served: files come here only when all are there. */
  async publish(uuid: string, folder: string): Promise<void> {
    for (const name of [uuid, `${uuid}.zip`])
      await rename(path.join(folder, name), path.join(this.packages, name));
  }

  forget(uuid: string): void {
    rmSync(this.recordOf(uuid), { force: true });
  }

  async unpublish(uuid: string): Promise<void> {
    for (const name of [`${uuid}.zip`, uuid]) await rm(path.join(this.packages, name), WHOLLY);
  }

  private recordOf(uuid: string): string {
    return path.join(this.tasks, `${uuid}.json`);
  }
}
