import { classes, Message, methods, RTCPeerConnection } from 'werift';
import { expect, it, onTestFinished, vi } from 'vitest';
import { readSettings } from '../../settings';
import { MediaConnection } from './connection';

/** Ms. */
const RENEWAL = 5000;
const MINUTE = 60_000;

/** What a browser sends every few seconds on the path that it has chosen. Resolves with the answer. */
function renewConsent({ iceTransports: [transport] }: RTCPeerConnection): Promise<unknown> {
  const { nominated, localUsername, remoteUsername, remotePassword } = transport!.connection;
  const request = new Message(methods.BINDING, classes.REQUEST)
    .setAttribute('USERNAME', `${remoteUsername}:${localUsername}`)
    .setAttribute('USE-CANDIDATE', null);
  return nominated!.protocol.request(request, nominated!.remoteAddr, Buffer.from(remotePassword));
}

it('keeps a page that adds its voice to its picture for as long as it is heard of, and no longer', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  let up = (): void => {};
  const isUp = new Promise<void>((resolve) => (up = resolve));
  const lost = vi.fn<(wasUp: boolean) => void>();
  const connection = new MediaConnection(readSettings(), { up, lost });
  const page = new RTCPeerConnection({
    iceServers: [],
    iceAdditionalHostAddresses: ['127.0.0.1'],
    bundlePolicy: 'max-bundle',
  });
  onTestFinished(async () => {
    connection.close();
    vi.useRealTimers();
    await page.close();
  });
  const add = async (kind: 'audio' | 'video', asSent = (offer: string) => offer) => {
    page.addTransceiver(kind, { direction: 'sendonly' });
    await page.setLocalDescription(await page.createOffer());
    const offer = asSent(page.localDescription!.sdp);
    const sdp = await connection.answer(offer, (transceiver) => transceiver.setDirection('recvonly'));
    await page.setRemoteDescription({ type: 'answer', sdp });
  };

  // A browser's first offer leaves before it knows its addresses; every later one names them.
  await add('video', (offer) => offer.replaceAll(/a=(candidate:.*|end-of-candidates)\r\n/g, ''));
  await isUp;
  await add('audio');
  for (let ms = 0; ms < MINUTE; ms += RENEWAL) {
    await renewConsent(page);
    vi.advanceTimersByTime(RENEWAL);
    expect(lost).not.toHaveBeenCalled();
  }

  vi.advanceTimersByTime(MINUTE);
  expect(lost.mock.calls).toEqual([[true]]);
});
