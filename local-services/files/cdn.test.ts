/*
 * Publishes one deck with a film and a sound, then reads it back over HTTP as a page would. The
 * setup runs once and its address and uuid are shared, so the tests only read and can run in any
 * order. They cover byte ranges, headers, the package, paths that must lead nowhere, and the files
 * common to all decks.
 */
import { get } from 'node:http';
import { unzipSync } from 'fflate';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Running } from '../main';
import { startServices } from '../testing/services';
import { parseXml } from './conversion/xml';
import { bytesAt, filesOf, pictureAt } from './testing/converted';
import { film, makeDeck, sound } from './testing/deck';
import { smallMp3, smallMp4 } from './testing/media';
import { publishDeck } from './testing/publish';

const FILM = smallMp4();
const SIZE = FILM.length;

let running: Running;
let [cdn, uuid, filmAddress] = ['', '', ''];

beforeAll(async () => {
  running = await startServices();
  cdn = `http://localhost:${running.host.settings.cdnPort}`;
  const deck = makeDeck([film(2, [0, 0, 160, 90], 'film.mp4'), sound(2, [0, 0, 9, 9], 'tone.mp3')], {
    media: { 'film.mp4': FILM, 'tone.mp3': smallMp3() },
  });
  const { status } = await publishDeck(running, deck);
  uuid = status.uuid;
  filmAddress = (await filesOf(status).resources(1)).slide['film.mp4']!;
});
afterAll(() => running.close());

// The last two columns are the slice of the film expected as body, its end exclusive, while the
// end in a range header is inclusive: 10-19 gives slice 10 to 20. An end past the file is cut to
// its size, several ranges at once get the whole film with 200, and a start at the size gets 416
// with an empty body.
test.each([
  ['bytes=10-19', 206, 10, 20],
  ['bytes=100-', 206, 100, SIZE],
  ['bytes=-5', 206, SIZE - 5, SIZE],
  [`bytes=5-${SIZE + 50}`, 206, 5, SIZE],
  ['bytes=0-1,5-6', 200, 0, SIZE],
  [`bytes=${SIZE}-`, 416, 0, 0],
])('a film asked for with %s', async (range, status, from, to) => {
  const response = await fetch(filmAddress, { headers: { range } });
  expect(response.status).toBe(status);
  // A 200 must carry no such header, and `get` gives null for an absent one.
  const told = { 200: null, 206: `bytes ${from}-${to - 1}/${SIZE}`, 416: `bytes */${SIZE}` }[status];
  expect(response.headers.get('content-range')).toBe(told);
  expect(Buffer.from(await response.arrayBuffer()).equals(FILM.subarray(from, to))).toBe(true);
});

test('any page may read a file, and no browser runs it', async () => {
  const { headers } = await fetch(filmAddress, { method: 'HEAD' });
  expect(Object.fromEntries(headers)).toMatchObject({
    'content-type': 'video/mp4',
    'content-length': String(SIZE),
    'access-control-allow-origin': '*',
    'x-content-type-options': 'nosniff',
    'content-security-policy': 'sandbox',
  });
});

test('the package holds the very files that are served one by one', async () => {
  const entries = Object.entries(unzipSync(await bytesAt(`${cdn}/dynamicConvert/${uuid}.zip`)));
  expect(entries.map(([name]) => name)).toEqual(
    expect.arrayContaining([`${uuid}/info.json`, `${uuid}/media/1.mp4`, `${uuid}/media/2.mp3`]),
  );
  // Names in the package begin with the uuid, so each is also the file's path below
  // `/dynamicConvert/`.
  for (const [name, bytes] of entries)
    expect((await bytesAt(`${cdn}/dynamicConvert/${name}`)).equals(bytes)).toBe(true);
});

// The first four don't fit the pattern for converted names. The last one fits, but the deck has no
// such slide.
test.each([
  '../tasks/ID.json',
  '%2e%2e/tasks/ID.json',
  'ID/..%2f..%2ftasks%2fID.json',
  'ID/slide',
  'ID/slide/slide9.xml',
])('there is nothing at %s', async (name) => {
  // fetch would tidy the path up.
  const target = {
    port: running.host.settings.cdnPort,
    path: `/dynamicConvert/${name.replaceAll('ID', uuid)}`,
  };
  // The body is drained with `resume`, as an unread response would keep its socket busy.
  const status = await new Promise((resolve) =>
    get(target, (response) => resolve(response.resume().statusCode)),
  );
  expect(status).toBe(404);
});

test('all preset shapes are defined, and the icons are pictures', async () => {
  const presets = parseXml(await bytesAt(`${cdn}/publicFiles/xml/PresetShapeDefinitions.xml`));
  expect(presets.name).toBe('presetShapeDefinitons');
  // Counted as a set, so a shape defined twice can't make up for a missing one.
  expect(new Set(presets.children.map(({ name }) => name)).size).toBe(187);
  const [play, pause] = await Promise.all(
    ['play', 'pause'].map((name) => pictureAt(`${cdn}/publicFiles/icon/${name}.png`)),
  );
  // The middle of the icon lies inside the triangle for play, but in the gap between the bars for
  // pause.
  expect([play!.colourAt(0.5, 0.5), pause!.colourAt(0.5, 0.5)]).toEqual(['4f4f4fff', '00000000']);
});

test('the services say so when the port is taken', async () => {
  // The message has to name the setting to change, not just the port.
  await expect(startServices({ CDN_PORT: new URL(cdn).port })).rejects.toThrow(/is taken.*CDN_PORT/);
});
