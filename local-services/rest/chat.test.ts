/*
 * Checks the chat of one class: its paged history, repeated message ids, observers and messages to
 * one person. All tests share the services, the room `math` and the teacher tom, so lines said in
 * one test stay in the history for the next. The first test counts the whole history and therefore
 * has to run before anything else is said.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ReplyCode, Role } from '../../src/wire/rest';
import type { EduPeerMessage } from '../../src/wire/room';
import type { Running } from '../main';
import { Person } from '../testing/person';
import { startServices } from '../testing/services';

let services: Running;
let tom: Person;
beforeAll(async () => {
  services = await startServices();
  tom = await new Person(services, 'tom', 'math', Role.teacher).join();
});
afterAll(() => services.close());

interface Page {
  list: { message: string; messageId: string; fromUser: object }[];
  /**
   * Missing on the last page, which is how `history` knows where to stop.
   */
  nextId?: number;
}

/**
 * Walks through all pages and keeps them apart, so that a test can check their sizes. Sort 0
 * begins with the newest line, 1 with the oldest.
 */
async function history(sort: 0 | 1): Promise<Page['list'][]> {
  const pages: Page['list'][] = [];
  for (let next = ''; ;) {
    const reply = await tom.edu('GET', `chat/messages?${next}sort=${sort}`);
    const { list, nextId } = reply.data as unknown as Page;
    pages.push(list);
    if (nextId === undefined) return pages;
    // Empty at first, then put before `sort`: the second request reads
    // `chat/messages?nextId=…&sort=0`.
    next = `nextId=${nextId}&`;
  }
}

test('the history holds every line once, from either end, as it was heard', async () => {
  const texts = Array.from({ length: 51 }, (_, i) => `line ${i}`);
  // Sent one after the other, since the test compares the exact order. With 51 lines, one more
  // than a page holds, the pages must have 50 and 1.
  for (const message of texts) await tom.edu('POST', 'from/tom1/chat', { message, type: 1 });
  const [newest, oldest] = [await history(0), await history(1)];
  for (const pages of [newest, oldest]) expect(pages.map(({ length }) => length)).toEqual([50, 1]);
  expect(oldest.flat().map(({ message }) => message)).toEqual(texts);
  expect(newest.flat()).toEqual(oldest.flat().toReversed());
  expect(newest[0]![0]!.fromUser).toEqual({ userUuid: 'tom1', userName: 'tom', role: '1' });
  // By this the panel knows a line that it has already.
  await tom.until(() => tom.heard.at(-1)?.data.message === texts.at(-1));
  expect(tom.heard.at(-1)?.data.messageId).toBe(newest[0]![0]!.messageId);
});

test('a message is said once, under an id that nobody else can take', async () => {
  const messageId = 'c5a0b1de-7c40-4b8f-9d0e-3f2a6b1c8d9e';
  const amy = await new Person(services, 'amy', 'math').join();
  const said = [tom, tom, amy].map((person) =>
    person.edu('POST', `from/${person.uuid}/chat`, { message: person.uuid, type: 1, messageId }),
  );
  const ids = (await Promise.all(said)).map(({ data }) => (data as { messageId: string }).messageId);
  // Tom's repeat gets the same id back. Amy sends that id too, but it is taken by another user, so
  // her line is given a different one.
  expect(ids.map((id) => id === messageId)).toEqual([true, true, false]);
  expect((await history(0))[0]!.slice(0, 2).map(({ message }) => message)).toEqual(['amy2', 'tom1']);
});

test('an observer, whom nobody hears, is told so', async () => {
  const eve = await new Person(services, 'eve', 'math', Role.observer).join();
  // Two ways lead to the class, the chat and the broadcast, and both have to refuse him.
  const replies = await Promise.all([
    eve.edu('POST', 'from/eve0/chat', { message: 'hello', type: 1 }),
    eve.call('POST', eve.scenePath('message/broadcast'), { msg: 'hello' }),
  ]);
  expect(replies.map(({ code }) => code)).toEqual([ReplyCode.notAllowed, ReplyCode.notAllowed]);
});

test('what is written to one person reaches nobody else', async () => {
  const [amy, ben] = [new Person(services, 'amy', 'math'), new Person(services, 'ben', 'math')];
  for (const person of [amy, ben]) await person.join();
  await tom.call('POST', tom.scenePath('users/amy2/messages/peer'), { message: 'psst', type: 1 });
  // Keeps just messages addressed to a person; what the channel hears would otherwise count as a
  // whisper.
  const whispers = ({ packets }: Person) =>
    packets.flatMap(({ name, body }) => (name === 'Message' && body.toPeer ? [body.payload] : []));
  await amy.until(() => whispers(amy).length > 0);
  const whisper = JSON.parse(Buffer.from(whispers(amy)[0]!).toString()) as EduPeerMessage;
  expect(whisper).toMatchObject({ cmd: 1, data: { message: 'psst', fromUser: { userUuid: 'tom1' } } });
  // Ben makes a request and waits for its answer first, so that a stray whisper sent to him
  // earlier would have arrived before his list is found empty.
  expect(await ben.enterChannel()).toBe(0);
  expect(whispers(ben)).toEqual([]);
});
