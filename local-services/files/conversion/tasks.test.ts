/*
 * Runs conversions from start to finish and checks how they end: the reason given, the files left
 * on disk, the queue, a restart and access by token. Most tests build conversions alone on a
 * temporary folder, and the last starts the services to ask over HTTP. A stand-alone script can
 * take the office program's place and hang, which keeps tasks running for as long as a test needs.
 * Its pid file tells a test that the script was really reached.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { describe, expect, test, vi, type TestContext } from 'vitest';
import { createHost } from '../../host';
import { readSettings } from '../../settings';
import { startServices, temporaryFolder } from '../../testing/services';
import { makeDeck, picture, sampleDeck, shape, zipOf } from '../testing/deck';
import { makePdf } from '../testing/pdf';
import { publishDeck } from '../testing/publish';
import { createConversions } from '.';
import { LIMITS, REASONS, type Limits } from './job';

/**
 * For polling, which would otherwise give up after a second.
 */
const PATIENCE = { timeout: 40_000 };

/** An old office file's first bytes, and the name of one stream. */
const compound = (stream: string) =>
  Buffer.concat([Buffer.from('d0cf11e0a1b11ae1', 'hex'), Buffer.from(`${stream}\0`, 'utf16le')]);

/**
 * A signature and one stream name are enough to be taken for a "doc", so the task gets as far as
 * the office program.
 */
const OLD_DOCUMENT = compound('WordDocument');

/** Conversions without the other services. `hanging` gives them an office program that never ends. */
function setUp({ onTestFinished }: TestContext, limits: Partial<Limits> = {}, hanging = false) {
  // Without `hanging` nothing is written at the office path, so a "doc" fails for want of a
  // program.
  const { folder, remove } = temporaryFolder();
  const office = path.join(folder, 'office');
  const pidFile = path.join(folder, 'office-pid');
  // The pid written down is that of the `sleep`, a child of the script. Ending the script alone
  // would leave it alive, which is what the hanging test looks for.
  if (hanging) writeFileSync(office, `#!/bin/sh\nsleep 300 &\necho $! > ${pidFile}\nwait\n`, { mode: 0o755 });
  const host = createHost(readSettings({ DATA_DIR: folder, OFFICE_PROGRAM: office }));
  host.log = vi.fn<typeof host.log>();
  const conversions = createConversions(host, { ...LIMITS, ...limits });
  // Tasks must end before their folder goes, and the folder goes even if closing fails.
  onTestFinished(() => conversions.close().finally(remove));
  const file = path.join(folder, 'upload');
  writeFileSync(file, OLD_DOCUMENT);
  // Gives 0 until the script has written its file, so that a test can poll for it.
  const officePid = () => (existsSync(pidFile) ? Number(readFileSync(pidFile)) : 0);
  return {
    host,
    conversions,
    officePid,
    startDocument: () => conversions.start({ file, ext: 'doc', type: 'static' }).taskUuid,
    filesLeft: () => ['work', 'packages'].flatMap((name) => readdirSync(path.join(folder, 'convert', name))),
  };
}

/** In a container nobody may be there to bury a process whose parent has gone. */
function isAlive(pid: number): boolean {
  // Signal 0 sends nothing and throws if there is no such process. A dead process that nobody has
  // waited for still answers it, so where /proc exists its state, after the name in brackets, must
  // not be Z.
  try {
    process.kill(pid, 0);
    return !existsSync('/proc') || !readFileSync(`/proc/${pid}/stat`, 'utf8').includes(') Z ');
  } catch {
    return false;
  }
}

/** The directory says that every entry is ten bytes long. */
function understated(zip: Uint8Array): Buffer {
  // A copy, so that the archive passed in stays as it was.
  const bytes = Buffer.from(zip);
  // Goes from one directory entry to the next by its mark and overwrites the unpacked size, 24
  // bytes in. The sum of sizes then looks small and passes the limits, and the lie comes out when
  // an entry is read.
  for (let at = 0; (at = bytes.indexOf('PK\x01\x02', at + 1)) > 0;) bytes.writeUInt32LE(10, at + 24);
  return bytes;
}

/**
 * The encryption entry is put in front of the first /Root. Its two 32-byte values are filler, so
 * opening the file without a password can't succeed.
 */
const LOCKED_PDF = Buffer.from(makePdf(['secret']))
  .toString()
  .replace(
    '/Root',
    `/ID[<01><01>]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O<${'01'.repeat(32)}>/U<${'02'.repeat(32)}>>>/Root`,
  );

const BOX: [number, number, number, number] = [0, 0, 9, 9];

/**
 * The limit counts unpacked bytes, so it doesn't matter how well these zeros pack.
 */
const withPicture = (size: number) =>
  makeDeck([picture(2, [0, 0, 9, 9], 'a.png')], { media: { 'a.png': new Uint8Array(size) } });

// The cases can run side by side because each has a folder of its own.
describe.concurrent('a file fails with a reason, and leaves nothing behind', () => {
  // The columns are a title, the extension claimed, the bytes, the reason expected and limits to
  // lower. Slide numbers in a reason count hidden slides: the crowded slide after a hidden one is
  // number 3.
  test.for<[string, string, Uint8Array, string, Partial<Limits>?]>([
    ['empty', 'pptx', new Uint8Array(), REASONS.empty],
    ['a PDF by another name', 'pptx', makePdf(['a']), REASONS.notWhatItSays('pptx')],
    ['a deck by another name', 'docx', sampleDeck(), REASONS.notWhatItSays('docx')],
    ['any archive', 'pptx', zipOf({ 'a.txt': 'a' }), REASONS.notWhatItSays('pptx')],
    ['a workbook by another name', 'doc', compound('Workbook'), REASONS.notWhatItSays('doc')],
    ['of another kind', 'exe', sampleDeck(), REASONS.unknownKind],
    ['cut short', 'pptx', sampleDeck().subarray(0, 3000), REASONS.damaged],
    ['a PDF cut short', 'pdf', makePdf(['a']).subarray(0, 40), REASONS.damaged],
    ['larger than it says', 'pptx', understated(sampleDeck()), REASONS.damaged],
    ['a locked deck', 'pptx', compound('EncryptedPackage'), REASONS.password],
    ['a locked PDF', 'pdf', Buffer.from(LOCKED_PDF), REASONS.password],
    ['only hidden slides', 'pptx', makeDeck([{ hidden: true }]), REASONS.noSlides],
    ['no office program', 'doc', OLD_DOCUMENT, REASONS.noOffice('doc')],
    ['too many entries', 'pptx', sampleDeck(), REASONS.tooLarge, { entries: 10 }],
    ['too much unpacked', 'pptx', withPicture(200_000), REASONS.tooLarge, { unpackedBytes: 100_000 }],
    [
      'too much made of it',
      'pptx',
      makeDeck(Array(40).fill('')),
      REASONS.tooLarge,
      { unpackedBytes: 100_000 },
    ],
    ['too many pages', 'pdf', makePdf(['a', 'b', 'c']), REASONS.tooManyPages(2), { pages: 2 }],
    [
      'too many shapes',
      'pptx',
      makeDeck(['', { hidden: true }, shape(3, BOX).repeat(21_000)]),
      REASONS.tooFull(3),
    ],
    [
      'too many points',
      'pptx',
      makeDeck(['<a:pt x="1" y="1"/>'.repeat(2000)]),
      REASONS.tooFull(1),
      { slideEffort: 30 },
    ],
    [
      'too much on its master',
      'pptx',
      makeDeck([''], { masterShapes: shape(3, BOX, { text: 'a' }).repeat(20) }),
      REASONS.tooFull(1),
      { slideEffort: 30 },
    ],
    ['too much memory', 'pdf', makePdf(Array(50).fill('a')), REASONS.tooLarge, { memoryBytes: 100_000_000 }],
    ['too much time', 'pptx', sampleDeck(), REASONS.tooSlow, { timeMs: 1 }],
  ])('%s', async ([, ext, bytes, reason, limits], context) => {
    const services = setUp(context, limits);
    // A failure arrives as a status, not as a rejected promise.
    expect((await publishDeck(services, bytes, ext)).status).toMatchObject({ status: 'failed', reason });
    // The failed task's record lies in another folder and isn't counted here.
    expect(services.filesLeft()).toEqual([]);
  });
});

test('an office program that hangs is ended with all that it started', async (context) => {
  const { conversions, startDocument, officePid } = setUp(context, { officeMs: 1500 }, true);
  expect((await conversions.finished(startDocument())).reason).toBe(REASONS.tooSlow);
  // Without this the next check could pass although no program ever started, since pid 0 has no
  // entry in /proc.
  expect(officePid()).toBeGreaterThan(0);
  // Polled, as a killed process may take a moment to go.
  await expect.poll(() => isAlive(officePid()), PATIENCE).toBe(false);
});

test('two tasks run and fifty wait; one that is removed makes room', async (context) => {
  const { conversions, startDocument } = setUp(context, {}, true);
  // Two running, fifty waiting and one too many: 2 + 50 + 1 = 53.
  const tasks = Array.from({ length: 53 }, startDocument);
  // Index 51 is the last task that still found a place in the queue.
  const states = () => [0, 1, 2, 3, 51].map((index) => conversions.status(tasks[index]!)?.status);
  await expect.poll(states, PATIENCE).toEqual(['converting', 'converting', 'waiting', 'waiting', 'waiting']);
  expect(conversions.status(tasks[52]!)).toMatchObject({ status: 'failed', reason: REASONS.busy });
  await conversions.remove(tasks[2]!);
  // Task 2 has left the queue by now, so the turn of task 0 goes to task 3.
  await conversions.remove(tasks[0]!);
  await expect.poll(states, PATIENCE).toEqual([undefined, 'converting', undefined, 'converting', 'waiting']);
});

test('after a restart a finished task is still there, and one that was running has failed', async (context) => {
  const before = setUp(context, {}, true);
  // The deck finishes although the office program hangs, so it is converted without it.
  const { status } = await publishDeck(before, sampleDeck());
  const running = before.startDocument();
  // From here on the second task is surely inside the office program.
  await expect.poll(before.officePid, PATIENCE).toBeGreaterThan(0);

  // The first is given no chance to write anything down.
  const after = createConversions(before.host);
  expect(after.status(status.uuid)).toEqual(status);
  // This is the record that was written when the task started.
  expect(after.status(running)).toMatchObject({ status: 'failed', reason: REASONS.interrupted });
  // The new instance has emptied the work folder, so just the finished package is left.
  expect(before.filesLeft()).toEqual([status.uuid, `${status.uuid}.zip`]);
  await after.remove(status.uuid);
  expect([after.status(status.uuid), before.filesLeft()]).toEqual([undefined, []]);
});

test("a task's status is told to who has its token, also next year", async ({ onTestFinished }) => {
  const running = await startServices();
  onTestFinished(running.close);
  const { taskUuid, taskToken, status } = await publishDeck(running, sampleDeck());
  const ask = (token: string) =>
    fetch(`${running.address}/v5/conversions/${taskUuid}`, { headers: { token } });
  // A year in milliseconds: the token must outlive it.
  running.host.shiftClock(365 * 86_400_000);
  expect(await (await ask(taskToken)).json()).toEqual(status);
  // Neither no token nor a genuine one for another task will do.
  for (const token of ['', running.host.tokens.sign('task', { task: 'another' })])
    expect((await ask(token)).status).toBe(401);
  await running.conversions.remove(taskUuid);
  // The token is still accepted, but there is nothing left to tell.
  expect((await ask(taskToken)).status).toBe(404);
});
