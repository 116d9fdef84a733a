/*
 * Builds the messaging library into a small page, logs two browsers in and sends a file and an
 * image from one to the other while chunk requests fail and the line is cut. Both sides hash the
 * contents inside their own page, so digests and not 20 MB cross into the test. The failures are
 * staged after the logins and before the upload starts.
 */
import { expect, it } from 'vitest';
import type { ImageMessage, RtmClient, RtmMessage, RtmSdk } from '../../src/messaging';
import { writePage } from '../support/page';
import { usePage, usePeople, useServices } from '../support/use';

declare global {
  // eslint-disable-next-line no-var
  var messaging: {
    RtmSdk: RtmSdk;
    client: RtmClient;
    inbox: RtmMessage[];
    digestOf(file: Blob): Promise<string>;
  };
}

const PAGE = `<!doctype html><title>messaging</title>
<script src="/settings.js"></script>
<script type="module">
  import { RtmSdk } from './messaging.js';
  const digestOf = async (file) => String(new Uint8Array(await crypto.subtle.digest('SHA-256', await file.arrayBuffer())));
  globalThis.messaging = { RtmSdk, inbox: [], digestOf };
</script>`;

const env = usePage((folder) =>
  writePage(folder, PAGE, {
    build: { minify: true, lib: { entry: 'src/messaging/index.ts', formats: ['es'], fileName: 'messaging' } },
  }),
);
const services = useServices({ env });
const people = usePeople();

async function loggedIn(uid: string) {
  const { page } = await people.open(services().origin, { allow: /^500 for .*127-0-0-2/ });
  await page.waitForFunction(() => 'messaging' in globalThis);
  const login = {
    uid,
    token: await services().token('rtm', { user: uid }),
    appId: services().settings.appId,
  };
  await page.evaluate(async ({ appId, ...user }) => {
    messaging.client = messaging.RtmSdk.createInstance(appId);
    // Listening begins before the login, so that a message arriving right after it is not missed.
    messaging.client.on('MessageFromPeer', (message) => messaging.inbox.push(message));
    await messaging.client.login(user);
    // The cut later names amy2 by this channel.
    await messaging.client.createChannel('hall').join();
  }, login);
  return page;
}

it('brings a 20 MB file and an image from one browser to another, through a cut and a failing server', async () => {
  const [amy, tom] = await Promise.all([loggedIn('amy2'), loggedIn('tom1')]);
  await services().stage({ match: 'chunk upload 127-0-0-2', status: 500, times: 1000 });
  await services().stage({ match: 'chunk download 127-0-0-2', status: 500, times: 1000 });
  // This chunk hangs until the line is cut.
  await services().stage({ match: 'chunk upload 127-0-0-3', result: 'none' });
  await amy.exposeFunction('cutLine', () => services().drop('rtm', { room: 'hall', user: 'amy2' }));

  const sent = await amy.evaluate(async () => {
    const { client, digestOf } = messaging;
    const picture = (width: number, height: number) => {
      const canvas = new OffscreenCanvas(width, height);
      canvas.getContext('2d')!.fillRect(0, 0, 9, 9);
      return canvas.convertToBlob();
    };
    // 320 * 65,536 = 20,971,520 bytes. `getRandomValues` gives at most 65,536 bytes a call, hence
    // the many pieces.
    const file = new Blob(Array.from({ length: 320 }, () => crypto.getRandomValues(new Uint8Array(65_536))));
    const image = await picture(640, 480);
    let reports = 0;
    const onOperationProgress = () => {
      // The fifth report cuts the line, when the upload has begun but is not finished.
      if (++reports === 5) (globalThis as unknown as { cutLine(): void }).cutLine();
    };
    await client.sendMessageToPeer(
      await client.createMediaMessageByUploading(file, {}, { onOperationProgress }),
      'tom1',
    );
    const params = { messageType: 'IMAGE', thumbnail: await picture(64, 48) } as const;
    await client.sendMessageToPeer(await client.createMediaMessageByUploading(image, params), 'tom1');
    return { reports, digests: [await digestOf(file), await digestOf(image)] };
  });
  // An exact count: a report lost or repeated through the cut would change it. The image's upload
  // has no callback and adds nothing.
  expect(sent.reports).toBe(21);

  await tom.waitForFunction(() => messaging.inbox.length === 2);
  const received = await tom.evaluate(async () => {
    const { client, digestOf, inbox } = messaging;
    const messages = inbox as ImageMessage[];
    const files = await Promise.all(messages.map(({ mediaId }) => client.downloadMedia(mediaId)));
    // The thumbnail is a Blob, which cannot leave the page as a plain value, so it is taken out
    // and its width returned instead.
    const { thumbnail, ...image } = messages[1]!;
    // The signal is aborted before the download starts. Should the download succeed all the same,
    // `canceled` would hold no error name and the comparison would fail.
    const canceled = client.downloadMedia(image.mediaId, { cancelSignal: AbortSignal.abort() });
    return {
      canceled: await canceled.catch((error: Error) => error.name),
      digests: await Promise.all(files.map(digestOf)),
      types: files.map(({ type }) => type),
      image,
      thumbnailWidth: (await createImageBitmap(thumbnail!)).width,
    };
  });
  expect(received).toMatchObject({
    canceled: 'RtmCanceledError',
    digests: sent.digests,
    types: ['application/octet-stream', 'image/png'],
    image: { messageType: 'IMAGE', width: 640, height: 480, thumbnailWidth: 64, thumbnailHeight: 48 },
    thumbnailWidth: 64,
  });
  // The id ends with the height and then the width, 480 and 640 here.
  expect(received.image.mediaId).toMatch(/z480z640$/);
});
