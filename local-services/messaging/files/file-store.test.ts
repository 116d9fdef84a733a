/*
 * Tests `FileStore` on a real folder that is made before each test and removed after it. A second
 * `start()` on the same folder plays the restart, as the store builds its entries from the files
 * it finds there.
 */
import { createHash, randomBytes } from 'node:crypto';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Host } from '../../host';
import { FileStore } from './file-store';

let dataDir: string;
beforeEach(() => void (dataDir = mkdtempSync(path.join(tmpdir(), 'chunks-'))));
afterEach(() => rmSync(dataDir, { recursive: true }));

/** With room for 1 MB. */
const start = () => new FileStore({ settings: { dataDir, chunkStoreMb: 1 } } as Host);

function fileOf(size: number) {
  const bytes = randomBytes(size);
  return { bytes, hash: createHash('sha256').update(bytes).digest('hex') };
}

async function upload(store: FileStore, { bytes, hash }: ReturnType<typeof fileOf>): Promise<boolean> {
  store.begin('amy', hash, bytes.length);
  // All files here are smaller than a chunk of 1 MiB, so chunk 0 is the whole file.
  await store.write('amy', hash, 0, bytes);
  return store.complete('amy', hash);
}

test('a whole file outlives a restart; a begun one and one under a false digest leave nothing', async () => {
  const store = start();
  const file = fileOf(9);
  expect(await upload(store, file)).toBe(true);
  expect(await upload(store, { ...file, hash: fileOf(9).hash })).toBe(false);
  store.begin('amy', fileOf(9).hash, 9);
  expect(await start().read(file.hash, 0)).toEqual(file.bytes);
  expect(readdirSync(path.join(dataDir, 'chunks'))).toEqual([file.hash]);
});

test('the longest unused file gives way, but not to uploads that somebody begins and drops', async () => {
  const store = start();
  const files = [fileOf(400_000), fileOf(400_000), fileOf(300_000)] as const;
  await upload(store, files[0]);
  await upload(store, files[1]);
  // This read makes the first file the latest used, so the second one gives way to the third.
  await store.read(files[0].hash, 0);
  await upload(store, files[2]);
  // Each begun upload counts as 100,000 bytes, and a user keeps three at most: 400,000 + 300,000 +
  // 3 × 100,000 just fills the 1,000,000, so both stored files stay.
  for (let i = 0; i < 20; i++) store.begin('mal', fileOf(9).hash, 9);
  expect(files.map(({ hash, bytes }) => store.has(hash, bytes.length))).toEqual([true, false, true]);
});
