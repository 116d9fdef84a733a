/*
 * Runs the attribute operations of logged-in clients against the real service, with one client
 * changing what another one reads. The table of failures runs logged out, which shows whether an
 * argument is refused before or after the check of the login. The last test tells the client's own
 * refusals from the service's by `serverCode`, which is undefined when the client refused by
 * itself.
 */
import { expect, test } from 'vitest';
import { AttributeOperationError, type ChannelAttributes, type RtmClient } from '../index';
import { withRealService } from '../testing/real-service';

const { loggedIn, joined } = withRealService();

const INVALID = AttributeOperationError.ATTRIBUTE_OPERATION_ERR_INVALID_ARGUMENT;
const OVERFLOW = AttributeOperationError.ATTRIBUTE_OPERATION_ERR_SIZE_OVERFLOW;
const LOGGED_OUT = AttributeOperationError.ATTRIBUTE_OPERATION_ERR_USER_NOT_LOGGED_IN;

/**
 * One byte per character, so this is 8192 bytes; one more character would be too large for a
 * single value.
 */
const FULL = 'x'.repeat(8192);
const many = (count: number, value = '') =>
  Object.fromEntries(Array.from({ length: count }, (_, i) => [`k${i}`, value]));
const valuesOf = (attributes: ChannelAttributes) =>
  Object.entries(attributes).map(
    ([key, { value, lastUpdateUserId }]) => `${key}=${value} by ${lastUpdateUserId}`,
  );

test('what a user sets, merges, deletes and clears, another one reads', async () => {
  const amy = (await loggedIn('amy2')).client;
  const tom = (await loggedIn('tom1')).client;
  await amy.setLocalUserAttributes({ old: '1' });
  await amy.setLocalUserAttributes({ mood: 'fine', seat: '3' });
  // The brackets make `__proto__` an ordinary key. Without them the literal would try to set the
  // object's prototype, and there would be no such attribute.
  await amy.addOrUpdateLocalUserAttributes({ mood: '好', ['__proto__']: 'a word' });
  // A key of 513 characters is refused elsewhere, but deleting the user's own attributes sets no
  // maximum for the length.
  await amy.deleteLocalUserAttributesByKeys(['seat', 'k'.repeat(513)]);
  expect(Object.entries(await tom.getUserAttributes('amy2'))).toEqual([
    ['mood', '好'],
    ['__proto__', 'a word'],
  ]);
  expect(await tom.getUserAttributesByKeys('amy2', ['mood', 'seat'])).toEqual({ mood: '好' });
  await amy.clearLocalUserAttributes();
  expect(await tom.getUserAttributes('amy2')).toEqual({});
  await expect(tom.getUserAttributes('nobody')).rejects.toMatchObject({
    code: AttributeOperationError.ATTRIBUTE_OPERATION_ERR_USER_NOT_FOUND,
  });
});

test('members hear once of each change to their channel that asks for a notice', async () => {
  const amy = await joined('amy2', 'hall');
  const tom = (await loggedIn('tom1')).client;
  const notices: string[][] = [];
  amy.channel.on('AttributesUpdated', (attributes) => notices.push(valuesOf(attributes)));
  const loud = { enableNotificationToChannelMembers: true };
  const start = Date.now();
  await tom.setChannelAttributes('hall', { topic: 'math', page: '1' }, loud);
  // Asks for no notice, so the members hear of page 2 only with the list that follows the next
  // loud change.
  await amy.client.addOrUpdateChannelAttributes('hall', { page: '2' });
  expect(valuesOf(await tom.getChannelAttributes('hall'))).toEqual(['topic=math by tom1', 'page=2 by amy2']);
  const read = await tom.getChannelAttributesByKeys('hall', ['page', 'none']);
  expect(Object.keys(read)).toEqual(['page']);
  expect(read.page!.lastUpdateTs).toBeGreaterThanOrEqual(start);
  await tom.deleteChannelAttributesByKeys('hall', ['topic'], loud);
  await tom.clearChannelAttributes('hall', loud);
  await expect
    .poll(() => notices)
    .toEqual([['topic=math by tom1', 'page=1 by tom1'], ['page=2 by amy2'], []]);
});

// The client is logged out, so LOGGED_OUT means that no check of the arguments came first. Four
// full values are 32768 bytes and pass for a channel, while two full ones and 'x', 16385 bytes,
// are too many for a user. An empty list of keys to read also ends in LOGGED_OUT, because that
// check runs after the one of the login.
test.each<[string, (client: RtmClient) => Promise<unknown>, number]>([
  ['a value of 8193 bytes', (client) => client.setLocalUserAttributes({ a: '中'.repeat(2731) }), OVERFLOW],
  ['33 attributes', (client) => client.setChannelAttributes('c', many(33)), OVERFLOW],
  [
    'a byte too much for a user',
    (client) => client.setLocalUserAttributes({ ...many(2, FULL), a: 'x' }),
    OVERFLOW,
  ],
  ['all that a channel takes', (client) => client.setChannelAttributes('c', many(4, FULL)), LOGGED_OUT],
  ['a number as value', (client) => client.addOrUpdateLocalUserAttributes({ a: 1 as never }), INVALID],
  ['no key to delete', (client) => client.deleteLocalUserAttributesByKeys([]), INVALID],
  ['too long a key', (client) => client.deleteChannelAttributesByKeys('c', ['k'.repeat(513)]), INVALID],
  ['no user', (client) => client.getUserAttributes(''), INVALID],
  ['no key to read', (client) => client.getUserAttributesByKeys('amy2', []), LOGGED_OUT],
])('logged out, %s fails with its code', async (_what, operation, code) => {
  const { client } = await loggedIn('amy2');
  await client.logout();
  await expect(operation(client)).rejects.toMatchObject({ code });
});

test('a merge is held against all that is confirmed, also by two merges at once', async () => {
  const { client } = await loggedIn('kim2');
  const byClient = { code: OVERFLOW, serverCode: undefined };
  // Both merges are checked before either has been answered. Each is then added to what is
  // confirmed at its return, so neither wipes out the other.
  await Promise.all([
    client.addOrUpdateLocalUserAttributes({ a: FULL }),
    client.addOrUpdateLocalUserAttributes({ b: FULL }),
  ]);
  // 16384 bytes are confirmed by now, and the client itself refuses one more.
  await expect(client.addOrUpdateLocalUserAttributes({ c: 'x' })).rejects.toMatchObject(byClient);
  await client.deleteLocalUserAttributesByKeys(['a']);
  await client.addOrUpdateLocalUserAttributes({ c: 'x' });

  await (await loggedIn('tom1')).client.setChannelAttributes('full', many(4, FULL));
  const merge = () => client.addOrUpdateChannelAttributes('full', { c: 'x' });
  // This client has neither set nor read the channel's attributes, so its own check knows of
  // nothing but 'x', and the refusal comes from the service.
  await expect(merge()).rejects.toMatchObject({ code: OVERFLOW, serverCode: 4 });
  // Reading them all stores their sizes, so the same merge now fails without a request.
  await client.getChannelAttributes('full');
  await expect(merge()).rejects.toMatchObject(byClient);
  await client.clearChannelAttributes('full');
  await merge();
});
