/*
 * Runs real conversions through started services and looks at the pixels that come out, for the
 * two jobs that need an office program: charts in a deck, and text documents. Both tests build
 * their input in memory, publish it, and read the resulting pictures back. They run concurrently
 * against one shared set of services, so neither may change settings that the other relies on.
 * Where no office program is found, the whole group is skipped.
 */
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { Running } from '../../main';
import { startServices } from '../../testing/services';
import { filesOf, hasOffice, pictureAt } from '../testing/converted';
import { contentTypes, makeDeck, relationsFile, shape, xmlFile, zipOf } from '../testing/deck';
import { smallPng } from '../testing/media';
import { publishDeck } from '../testing/publish';
import { chart, pieChart } from '../testing/shapes';

/** It sets a new profile up for each run. */
const OFFICE_MS = 180_000;

/** A page with a line of text, and a large picture from each of these addresses. */
function documentLinking(addresses: string[]): Uint8Array {
  const pictures = addresses.map(
    (_, i) =>
      `<w:r><w:pict><v:shape style="width:200pt;height:400pt"><v:imagedata r:id="link${i}"/></v:shape></w:pict></w:r>`,
  );
  // The ids link0, link1 and so on must be the same here as in the pictures above, since they
  // alone tie a picture to its address.
  return zipOf({
    '[Content_Types].xml': contentTypes([['word/document.xml', 'wordprocessingml.document.main']]),
    '_rels/.rels': relationsFile([['main', 'officeDocument', 'word/document.xml']]),
    'word/_rels/document.xml.rels': relationsFile(
      addresses.map((address, i) => [`link${i}`, 'image', address]),
    ),
    'word/document.xml':
      xmlFile(`<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"
      xmlns:v="urn:schemas-microsoft-com:vml"><w:body><w:p><w:r><w:t>Homework</w:t></w:r></w:p><w:p>${pictures.join('')}</w:p></w:body></w:document>`),
  });
}

describe.skipIf(!hasOffice()).concurrent('with an office program', { timeout: OFFICE_MS }, () => {
  let running: Running;
  beforeAll(async () => void (running = await startServices()));
  afterAll(() => running.close());

  test('each chart gets a picture of itself alone, through which the slide shows', async () => {
    const slideWith = (name: string) => ({
      background: '00FF00',
      shapes: [shape(2, [0, 0, 960, 540]), chart(3, [500, 200, 400, 200])],
      relations: [['chart', 'chart', `../charts/${name}.xml`] as [string, string, string]],
    });
    // The middle slide breaks off inside its first tag. Page 3 must still get the blue chart, so a
    // broken slide may not shift the charts of those after it.
    const deck = makeDeck([slideWith('red'), { raw: '<p:sld' }, slideWith('blue')], {
      masterShapes: shape(2, [0, 0, 960, 540]),
      parts: {
        'ppt/charts/red.xml': xmlFile(pieChart('FF0000')),
        'ppt/charts/blue.xml': xmlFile(pieChart('0000FF')),
      },
    });
    const files = filesOf((await publishDeck(running, deck)).status);
    for (const [page, colour] of [
      [1, 'ff0000ff'],
      [3, '0000ffff'],
    ] as const) {
      // The chart has the shape id 3, hence spId3.
      const { width, height, colourAt } = await pictureAt((await files.resources(page)).slide.spId3!);
      // A box of 400 by 200 gives the ratio 2. The point at 0.5, 0.6 lies in the pie; the one at
      // 0.1, 0.5 lies beside it and must be fully transparent, without the green background or the
      // shapes that cover slide and master.
      expect([width / height, colourAt(0.5, 0.6), colourAt(0.1, 0.5)]).toEqual([2, colour, '00000000']);
    }
  });

  test("a document becomes pages, without the server's files or another host's", async ({
    onTestFinished,
  }) => {
    // Both links lead to this red picture, and nothing else in the document is red, so red on the
    // page means that a link was followed.
    const secret = smallPng({ color: [255, 0, 0] });
    const file = path.join(running.host.settings.dataDir, 'secret.png');
    writeFileSync(file, secret);
    let asked = 0;
    // Counts connections, not requests, so that even one opened without asking for anything fails
    // the test.
    const other = createServer((_request, response) => response.end(secret)).on('connection', () => asked++);
    await once(other.listen(0, '127.0.0.1'), 'listening');
    onTestFinished(() => void other.close());
    const links = [
      pathToFileURL(file).href,
      `http://127.0.0.1:${(other.address() as AddressInfo).port}/a.png`,
    ];

    const { scenes } = await publishDeck(running, documentLinking(links), 'docx');
    const pixels = (await pictureAt(scenes[0]!.ppt.src)).area(0, 0, 1, 1);
    // Black from the line of text shows that the page was really drawn; a blank one would pass the
    // next check for nothing.
    expect(pixels.includes(Buffer.from('000000ff', 'hex'))).toBe(true);
    // Three opaque red pixels in a row.
    expect(pixels.includes(Buffer.from('ff0000ffff0000ffff0000ff', 'hex'))).toBe(false);
    expect(asked).toBe(0);
  });
});
