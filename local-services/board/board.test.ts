/*
 * Tests the whiteboard service over real connections: how it numbers and repeats actions, whom it
 * refuses, when it asks for a snapshot and what it finds on the disk again. Tests of the service
 * alone use `board`, which signs tokens for a fixed board and so needs no class or check-in. Frame
 * numbers carry most of the checks: beginning to write, each action that counts and leaving take
 * one number each, so an expected `f` also proves that nothing else was logged in between.
 */
import { appendFileSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, describe, expect, it } from 'vitest';
import { BoardClose } from '../../src/wire/board';
import { Role, type CheckIn } from '../../src/wire/rest';
import type { Running } from '../main';
import { BoardClient as Client, PATIENCE_MS } from '../testing/board-client';
import { Person } from '../testing/person';
import { startProcess } from '../testing/process';
import { startServices, temporaryFolder } from '../testing/services';
import { Tokens } from '../tokens';

/**
 * Set by the tests that leave the closing to `afterEach`. Those that start and stop services
 * themselves don't touch it, and then there is nothing to close.
 */
let running: Running | undefined;
afterEach(async () => {
  await running?.close();
  running = undefined;
});

async function board(env: Record<string, string> = {}) {
  running = await startServices(env);
  const { address, host } = running;
  const id = '0123456789abcdef0123456789abcdef';
  // The test signs with the services' own key. The second argument makes a token for another
  // board, which the refusals need.
  const token = (user: string, room = id) => host.tokens.sign('board', { room, user });
  const join = async (user: string, more = {}) => {
    // Each call opens a new connection, also for the same user, so a return after a cut is simply
    // another `join`.
    const client = new Client(address, id);
    return { client, welcome: await client.hello(token(user), more) };
  };
  return { address, id, token, join };
}

describe('the whiteboard service', () => {
  it('numbers the actions of all members and sends everybody the same frames', async () => {
    const { join } = await board();
    const { client: ann } = await join('ann', { payload: { name: 'Ann' } });
    const { client: bob } = await join('bob');
    expect(await ann.write()).toMatchObject({ member: 1, f: 1 });
    expect(await bob.write()).toMatchObject({ member: 2, f: 2 });
    await ann.act(1, 'x');
    // Takes the frames 1 and 2, the two beginnings, out of ann's queue, so that the comparison
    // below starts at frame 3.
    await ann.next('f');
    await ann.next('f');
    // The author is who sends it, whatever the message says.
    await bob.sendText('{"t":"evt","c":1,"n":"hi","p":[null],"a":1,"s":"x"}');
    const { client: cid, welcome } = await join('cid');
    expect(welcome.frames).toMatchObject([
      { f: 1, a: 1, k: 'enter', user: { userId: 'ann', payload: { name: 'Ann' } }, device: 'desktop' },
      { f: 2, a: 2, k: 'enter' },
      { f: 3, a: 1, k: 'act', c: 1, m: 'draw', p: ['x'] },
      { f: 4, a: 2, k: 'evt', c: 1, n: 'hi', p: [null] },
    ]);
    // Ann heard live what cid gets in the welcome: the same frames 3 and 4, field for field.
    expect([await ann.next('f'), await ann.next('f')]).toEqual(welcome.frames.slice(2));
    await ann.write(false);
    expect(await cid.next('f')).toMatchObject({ f: 5, a: 1, k: 'leave' });
    // An action on its way when writing was given back counts for nothing.
    await ann.act(2, 'late');
    // Giving back took frame 5 and this takes frame 6, so the late action has left nothing between
    // them. Ann gets a new member number, not her old 1.
    expect(await ann.write()).toMatchObject({ member: 3, f: 6 });
  });

  it('lets a cut client go on in its session, and forgets it when it leaves or stays away', async () => {
    // One second of grace, so that the test can wait for its end.
    const { join } = await board({ BOARD_GRACE_SECONDS: '1' });
    const { client: ann } = await join('ann');
    const { client: bob, welcome } = await join('bob');
    await bob.write();
    await bob.act(1);
    // Bob's beginning to write and his first action. Ann never writes here, which makes bob member
    // 1.
    await ann.next('f');
    await ann.next('f');
    await bob.close();
    const stranger = await join('eve', { session: welcome.session });
    // Knowing the session is not enough: with another user's token it starts afresh, without a
    // member number and with nothing acknowledged.
    expect(stranger.welcome).toMatchObject({ member: null, ack: 0 });
    const again = await join('bob', { session: welcome.session });
    expect(again.welcome).toMatchObject({ session: welcome.session, member: 1, ack: 1 });
    // Sent again because its frame was lost: it counts once.
    await again.client.act(1);
    await again.client.act(2);
    // The next frame is already action 2, so the repeated action 1 was not logged a second time.
    expect(await ann.next('f')).toMatchObject({ c: 2, a: 1 });
    await again.client.close();
    // Comes when the second of grace has passed without bob.
    expect(await ann.next('f')).toMatchObject({ k: 'leave', a: 1 });
    const last = await join('bob', { session: welcome.session });
    expect(last.welcome.member).toBeNull();
    await last.client.write();
    await ann.next('f');
    // A client that closes with 1001 has gone on purpose, so its leaving is logged without a wait
    // for its return.
    await last.client.close(1001);
    expect(await ann.next('f')).toMatchObject({ k: 'leave', a: 2 });
  });

  it('ends with the removal from the class, until the next check-in', async () => {
    // Kept in the shared variable so that `afterEach` closes it.
    running = await startServices();
    const tom = await new Person(running, 'tom', 'math4', Role.teacher).join();
    const amy = await new Person(running, 'amy').join();
    const boardOf = async (person: Person) => ((await person.checkIn()).data as unknown as CheckIn).board;
    // Amy's token from before the removal. It is tried again below and must then be refused.
    const { boardId, boardToken } = await boardOf(amy);
    const open = () => new Client(running!.address, boardId);
    const [teacher, student] = [open(), open()];
    await teacher.hello((await boardOf(tom)).boardToken);
    await student.hello(boardToken);
    await student.write();
    await teacher.next('f');

    await tom.edu('POST', 'users/amy2/exit', { dirty: { state: 0, duration: 0 } });
    // The others see the removed student leave like any other member.
    expect(await teacher.next('f')).toMatchObject({ k: 'leave', a: 1 });
    expect(await student.closed).toBe(BoardClose.kicked);
    const again = open();
    await again.greet(boardToken);
    expect(await again.closed).toBe(BoardClose.kicked);
    // A token from a new check-in opens the board again; `hello` waits for the welcome here.
    await open().hello((await boardOf(amy)).boardToken);
  });

  it('refuses what is not sound, with its code, and goes on', async () => {
    const { address, id, token, join } = await board();
    const { client: ann, welcome } = await join('ann');
    // A complete greeting in which each case replaces what it wants to spoil.
    const hello = (more: object) =>
      JSON.stringify({ t: 'hello', v: 1, session: null, client: '', schema: 'a', payload: null, ...more });
    const good = hello({ token: token('bob') });
    // Each case has its messages in order and the code that ends the connection. The gap is an
    // action numbered 2 where 1 is due. The tower has 800,000 brackets, fewer letters than actions
    // that are accepted elsewhere, so it is its depth that is refused.
    const cases: [name: string, messages: string[], code: number][] = [
      ['a token that nobody signed', [hello({ token: 'x.y' })], BoardClose.badToken],
      ['the token of another board', [hello({ token: token('bob', 'f'.repeat(32)) })], BoardClose.badToken],
      ['another model', [hello({ token: token('bob'), schema: 'b' })], BoardClose.otherSchema],
      ['no JSON', ['{'], BoardClose.malformed],
      ['an unknown message', ['{"t":"constructor"}'], BoardClose.malformed],
      ['a record that is no text', ['{"t":{"toString":1,"valueOf":1}}'], BoardClose.malformed],
      ['no hello', ['{"t":"pong","i":1}', '{"t":"write","q":1,"on":true,"device":""}'], BoardClose.malformed],
      [
        'a gap in its actions',
        [good, '{"t":"write","q":1,"on":true,"device":""}', '{"t":"act","c":2,"m":"","p":[]}'],
        BoardClose.malformed,
      ],
      [
        'a huge action',
        [good, `{"t":"act","c":1,"m":"","p":["${'x'.repeat(1_000_000)}"]}`],
        BoardClose.malformed,
      ],
      [
        'an endless slide address',
        [good, `{"t":"act","c":1,"m":"","p":[[{"src":"pptx://h/${'a'.repeat(5000)}"}]]}`],
        BoardClose.malformed,
      ],
      [
        'a tower of lists',
        [
          good,
          `{"t":"write","q":1,"on":true,"device":""}`,
          `{"t":"act","c":1,"m":"","p":${'['.repeat(400_000)}${']'.repeat(400_000)}}`,
        ],
        BoardClose.malformed,
      ],
    ];
    for (const [name, messages, code] of cases) {
      // Every case gets a connection of its own, since a refusal ends it.
      const client = new Client(address, id);
      for (const message of messages) await client.sendText(message);
      // The name stands in the comparison so that a failure tells which case it was.
      expect([name, await client.closed]).toEqual([name, code]);
      // The client is told the code in a last message too, besides the code of the close itself.
      expect(client.heard.at(-1)).toMatchObject({ t: 'bye', code });
    }
    expect(welcome.frames).toEqual([]);
    // Ann's connection, open all the while, is still served.
    expect(await ann.write()).toMatchObject({ t: 'written' });
  });

  it('asks for the model when the log has grown, and starts newcomers from it', async () => {
    const { join } = await board();
    const { client: ann } = await join('ann');
    const { client: bob } = await join('bob');
    await ann.write();
    // Beginning to write is frame 1, so the actions 1 to 4999 become the frames 2 to 5000, and the
    // question comes at 5000.
    for (let c = 1; c < 5000; c++) void ann.act(c, c);
    const asked = await ann.next('snap?');
    expect(asked.f).toBe(5000);
    // Logged as frame 5001 before the answer is there. The snapshot covers the log up to 5000, so
    // this frame must stay behind it.
    await ann.act(5000);
    // Nobody else may say what the board is.
    await bob.send({ t: 'snap', f: 5000, d: 'forged' });
    await ann.send({ t: 'snap', f: 5000, d: ['model'] });
    // Waits for an answer, so that cid joins after the snapshot has been taken in. Ann is writing
    // already, and no further frame is logged for it.
    await ann.write();
    const { client: cid, welcome } = await join('cid');
    expect(welcome.snap).toMatchObject({ f: 5000, d: ['model'] });
    // A newcomer gets the snapshot and what came after it, here a single frame instead of 5001.
    expect(welcome.frames).toMatchObject([{ f: 5001, c: 5000 }]);
    // Nobody is left: the next one gets the board from the disk.
    for (const client of [cid, bob, ann]) await client.close(1000);
    const next = await join('dan');
    expect(next.welcome.snap).toEqual(welcome.snap);
    // What cid got, and ann's leaving after it. Cid and bob never wrote, so their going leaves no
    // frame.
    expect(next.welcome.frames).toMatchObject([
      { f: 5001, c: 5000 },
      { f: 5002, k: 'leave', a: 1 },
    ]);
    expect(await next.client.write()).toMatchObject({ member: 2, f: 5003 });
  });

  it('asks again only when the frames are half as long as the model', async () => {
    const { join } = await board();
    const { client: ann } = await join('ann');
    await ann.write();
    for (let c = 1; c < 5000; c++) void ann.act(c, c);
    await ann.next('snap?');
    // Three million letters, so the next question is due when the frames since then pass 1.5
    // million.
    await ann.send({ t: 'snap', f: 5000, d: ['x'.repeat(3_000_000)] });
    // These frames have some 600,000 letters together, as has each of the two after them.
    for (let c = 5000; c < 10_000; c++) void ann.act(c, c);
    for (const c of [10_000, 10_001]) void ann.act(c, 'x'.repeat(600_000));
    // The 5000 small actions reach frame 10,000 with some 0.6 million letters and bring no
    // question. The first large one makes it 1.2 million, the second 1.8 million, and that one is
    // frame 10,002.
    expect(await ann.next('snap?')).toMatchObject({ f: 10_002 });
  });

  it('asks for it earlier when a few actions are very large', async () => {
    const { join } = await board();
    const { client: ann } = await join('ann');
    await ann.write();
    for (let c = 1; c <= 23; c++) void ann.act(c, 'x'.repeat(900_000));
    // Counts letters and not frames: after 22 actions there are 19.8 million and no question yet,
    // after 23 there are 20.7 million. With the beginning to write, the last one is frame 24.
    expect(await ann.next('snap?')).toMatchObject({ f: 24 });
  });
});

describe('the log of a whiteboard', () => {
  it('belongs to its class after a restart too', async () => {
    const { folder, remove } = temporaryFolder();
    // Starts services on the same folder and closes them again, so each call is a restart and
    // whatever links class and board has to come from the disk.
    const boardOf = async (room: string) => {
      const services = await startServices({ DATA_DIR: folder });
      const { data } = await new Person(services, 'tom', room, Role.teacher).checkIn();
      await services.close();
      return (data as unknown as CheckIn).board.boardId;
    };
    // Awaited one after the other, since they share one folder.
    const [first, other, again] = [await boardOf('math'), await boardOf('art'), await boardOf('math')];
    remove();
    expect(again).toBe(first);
    expect(other).not.toBe(first);
  });

  it('survives a killed process with all that was confirmed, and drops a line cut in half', async () => {
    const { folder, remove } = temporaryFolder();
    const id = 'a'.repeat(32);
    const log = path.join(folder, 'boards', id, 'frames.ndjson');
    const enter = async (address: string) => {
      // The service runs as a process of its own here, so its key is read from its folder. That
      // works only after the process has started and written it.
      const token = new Tokens(readFileSync(path.join(folder, 'secret'))).sign('board', {
        room: id,
        user: 'ann',
      });
      const client = new Client(address, id);
      return { client, welcome: await client.hello(token) };
    };

    // A separate process, because the signal below would otherwise end the test run as well.
    const first = await startProcess({ DATA_DIR: folder });
    const { client: ann } = await enter(first.address);
    await ann.write();
    for (let c = 1; c <= 5000; c++) await ann.act(c, c);
    // What has come back to ann counts as confirmed, so the kill waits for it.
    await expect.poll(() => ann.heard.length, { timeout: PATIENCE_MS }).toBeGreaterThanOrEqual(5001);
    await first.end('SIGKILL');
    // The beginning of a frame without its end, as a process leaves it that dies while writing.
    appendFileSync(log, '{"t":"f","f":5002,"ts":1');

    const second = await startProcess({ DATA_DIR: folder });
    const { client, welcome } = await enter(second.address);
    // One beginning, 5000 actions and one leaving. The line cut in half is not among them.
    expect(welcome.frames).toHaveLength(5002);
    expect(welcome.frames[5000]).toMatchObject({ f: 5001, c: 5000, p: [5000] });
    // Takes the number 5002 that the broken line had claimed. Ann's session ended with the
    // process, so the restarted service logs her leaving.
    expect(welcome.frames[5001]).toMatchObject({ f: 5002, k: 'leave', a: 1 });
    // Member numbers go on from the log as well: 1 is used up, though it is the same user.
    expect(await client.write()).toMatchObject({ member: 2, f: 5003 });
    await second.end('SIGTERM');
    remove();
  }, 30_000);
});
