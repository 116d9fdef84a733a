import { execFile } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import { CloudDisk } from '../local-services/files/testing/cloud-disk';
import { makeDeck, text } from '../local-services/files/testing/deck';
import { smallMp3 } from '../local-services/files/testing/media';
import { makePdf } from '../local-services/files/testing/pdf';
import { Person } from '../local-services/testing/person';
import { createOssClient } from '../src/base/oss-client';
import type { ConversionStatus } from '../src/wire/conversion';
import type { CallbackReply, OssCredentials, StsTokenResult } from '../src/wire/resources';
import { Role } from '../src/wire/rest';
import { withBuiltServices, type BuiltServices } from './built-services';
import { measureFirstPicture } from './courseware/first-picture';
import type { Row } from './row';

const MEGABYTE = 2 ** 20;
const UPLOAD_MB = 100;

const STUDENTS = 10;
const CHAT_EVERY_MS = 10;
const PAGES = 100;

async function megabytesOf(pid: number): Promise<number> {
  const { stdout } = await promisify(execFile)('ps', ['-o', 'rss=', '-p', String(pid)]);
  return Number(stdout) / 1024;
}

async function uploadInParts(disk: CloudDisk, name: string, bytes: Buffer): Promise<void> {
  const sts = (await disk.ask(name, bytes.length)).data as StsTokenResult & OssCredentials;
  globalThis.LOCAL_SERVICES = { port: Number(new URL(sts.ossEndpoint).port) };
  const callback = { url: disk.callbackUrl(sts), body: sts.callbackBody };
  await (await createOssClient(sts)).multipartUpload(sts.ossKey, bytes, { callback, parallel: 2 });
}

async function measureUpload(vendor: number, { pid, services }: BuiltServices): Promise<Row> {
  const disk = new CloudDisk(await new Person(services, 'tom', 'upload', Role.teacher).join());
  const bytes = Buffer.concat([smallMp3(), randomBytes(UPLOAD_MB * MEGABYTE)]);
  const before = await megabytesOf(pid);
  const begin = performance.now();
  let seconds = 0;
  const uploaded = (
    vendor === 1 ? disk.upload('long.mp3', bytes) : uploadInParts(disk, 'long.mp3', bytes)
  ).finally(() => (seconds = (performance.now() - begin) / 1000));
  let most = before;
  while (!seconds) most = Math.max(most, await megabytesOf(pid));
  await uploaded;
  if ((await disk.list()).length !== 1) throw new Error('The upload failed');
  return {
    name: `the service's memory in a ${UPLOAD_MB} MB upload, vendor ${vendor}`,
    value: `+${Math.round(most - before)} MB`,
    note: `50 MB at most; from ${Math.round(before)} MB, in ${seconds.toFixed(1)} s`,
  };
}

async function untilConverted(address: string, { taskUuid, taskToken = '' }: CallbackReply): Promise<void> {
  for (;;) {
    const reply = await fetch(`${address}/v5/conversions/${taskUuid}`, { headers: { token: taskToken } });
    const { status, reason } = (await reply.json()) as ConversionStatus;
    if (status === 'failed') throw new Error(reason);
    if (status === 'finished') return;
    await sleep(100);
  }
}

/** Ms from sending a line until each of the others has it. */
async function measureLine(from: Person, others: Person[]): Promise<number[]> {
  const begin = performance.now();
  const heard = others.map(async (person) => {
    const before = person.heard.length;
    await person.until(() => person.heard.length > before);
    return performance.now() - begin;
  });
  await from.edu('POST', `from/${from.uuid}/chat`, { message: 'Can you see it?', type: 1 });
  return Promise.all(heard);
}

async function measureChat({ services }: BuiltServices): Promise<Row> {
  const teacher = await new Person(services, 'tom', 'chat', Role.teacher).join();
  const students: Person[] = [];
  while (students.length < STUDENTS)
    students.push(await new Person(services, `s${students.length}`, 'chat').join());
  const pages = Array.from({ length: PAGES }, (_, index) => `Page ${index + 1}`);
  const files = {
    'a.pdf': makePdf(pages),
    'b.pptx': makeDeck(pages.map((page) => text(2, [0, 0, 900, 90], page))),
  };

  let isConverting = true;
  const converted = Promise.all(
    Object.entries(files).map(async ([name, bytes]) =>
      untilConverted(services.address, (await new CloudDisk(teacher).upload(name, bytes)).data),
    ),
  ).finally(() => (isConverting = false));
  const times: number[] = [];
  while (isConverting) {
    await sleep(CHAT_EVERY_MS);
    times.push(...(await measureLine(teacher, students)));
  }
  await converted;
  times.sort((a, b) => a - b);
  return {
    name: 'chat during two conversions, 99th percentile',
    value: `${times[Math.floor((times.length - 1) * 0.99)]!.toFixed(1)} ms`,
    note: `50 ms at most; ${times.length / STUDENTS} lines to ${STUDENTS} students; a PDF and a deck of ${PAGES} pages`,
  };
}

/** What a file costs the class on its way in, and what the cache saves. */
export default async function measure(): Promise<Row[]> {
  return [
    await withBuiltServices({ STORAGE_VENDOR: '1' }, (built) => measureUpload(1, built)),
    await withBuiltServices({ STORAGE_VENDOR: '2' }, (built) => measureUpload(2, built)),
    await withBuiltServices({}, measureChat),
    ...(await measureFirstPicture()),
  ];
}
