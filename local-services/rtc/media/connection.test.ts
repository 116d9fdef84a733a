/*
 * Runs the gateway's MediaConnection against a werift peer that plays the browser, over real
 * sockets. `call` builds the pair and its `add` makes one round of offer and answer; the first
 * test then moves fake timers to see when a silent page is given up. `camera` builds on `call` and
 * goes below the page's sender to its SRTP context, so that a test can choose each packet's number
 * and round.
 */
import { classes, Message, methods, RTCPeerConnection, RtpHeader } from 'werift';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { readSettings } from '../../settings';
import { MediaConnection } from './connection';

/** Ms. */
const RENEWAL = 5000;
/**
 * Twice the 30 s after which the gateway takes a silent page for gone.
 */
const MINUTE = 60_000;

/** What a browser sends every few seconds on the path that it has chosen. Resolves with the answer. */
function renewConsent({ iceTransports: [transport] }: RTCPeerConnection): Promise<unknown> {
  const { nominated, localUsername, remoteUsername, remotePassword } = transport!.connection;
  // In a STUN check the receiver's name comes before the sender's, and the receiver's password
  // signs it.
  const request = new Message(methods.BINDING, classes.REQUEST)
    .setAttribute('USERNAME', `${remoteUsername}:${localUsername}`)
    .setAttribute('USE-CANDIDATE', null);
  return nominated!.protocol.request(request, nominated!.remoteAddr, Buffer.from(remotePassword));
}

function call() {
  let up = (): void => {};
  // The executor runs at once, so `up` is already the resolver when it is handed to the connection
  // below.
  const isUp = new Promise<void>((resolve) => (up = resolve));
  const lost = vi.fn<(wasUp: boolean) => void>();
  const connection = new MediaConnection(readSettings(), { up, lost });
  const page = new RTCPeerConnection({
    iceServers: [],
    iceAdditionalHostAddresses: ['127.0.0.1'],
    bundlePolicy: 'max-bundle',
  });
  // Real timers are back before the page's closing is awaited, so that nothing in it can wait for
  // a clock that stands still.
  onTestFinished(async () => {
    connection.close();
    vi.useRealTimers();
    await page.close();
  });
  // `asSent` changes only what the gateway reads; the page keeps its own description.
  const add = async (kind: 'audio' | 'video', asSent = (offer: string) => offer) => {
    page.addTransceiver(kind, { direction: 'sendonly' });
    await page.setLocalDescription(await page.createOffer());
    const offer = asSent(page.localDescription!.sdp);
    const sdp = await connection.answer(offer, (transceiver) => transceiver.setDirection('recvonly'));
    await page.setRemoteDescription({ type: 'answer', sdp });
  };
  return { connection, page, add, isUp, lost };
}

it('keeps a page that adds its voice to its picture for as long as it is heard of, and no longer', async () => {
  // `setImmediate` isn't in the list: `answer` waits for a turn of the event loop before it reads
  // an offer.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  const { page, add, isUp, lost } = call();

  // A browser's first offer leaves before it knows its addresses; every later one names them.
  await add('video', (offer) => offer.replaceAll(/a=(candidate:.*|end-of-candidates)\r\n/g, ''));
  await isUp;
  await add('audio');
  // Twelve renewals, 5 s apart: without them the timer of 30 s would run out halfway.
  for (let ms = 0; ms < MINUTE; ms += RENEWAL) {
    await renewConsent(page);
    vi.advanceTimersByTime(RENEWAL);
    expect(lost).not.toHaveBeenCalled();
  }

  vi.advanceTimersByTime(MINUTE);
  // Told once, and with `true` because the connection had been up.
  expect(lost.mock.calls).toEqual([[true]]);
});

describe('where packet numbers wrap', () => {
  /** Here packets are counted on without an end; the wire has only the rest of this. */
  const ROUND = 65_536;
  const PATIENCE = { timeout: 10_000 };

  /** The page is told each packet's round, so that its own way of counting plays no part. */
  async function camera() {
    const { connection, page, add, isUp } = call();
    await add('video');
    await isUp;
    // `isUp` speaks for the gateway only; the page needs its keys too before its SRTP contexts can
    // be used.
    await vi.waitUntil(() => page.connectionState === 'connected', PATIENCE);
    const { sender, dtlsTransport, codecs } = page.getTransceivers()[0]!;
    const { srtp, iceTransport } = dtlsTransport;
    const gateway = connection.transceivers[0]!;
    const headerOf = (count: number) =>
      new RtpHeader({
        ssrc: sender.ssrc,
        payloadType: codecs[0]!.payloadType,
        sequenceNumber: count % ROUND,
      });
    // The payload carries the full count, which the 16 bits of the header can't: 65_536 and 0
    // would look the same there.
    const payloadOf = (count: number) => Buffer.from(String(count));
    const roundOf = (count: number) => Math.floor(count / ROUND);
    const seen = { atGateway: [] as number[], atPage: [] as Buffer[], asked: new Set<number>() };
    gateway.receiver.track.onReceiveRtp.subscribe(({ payload }) => seen.atGateway.push(Number(payload)));
    sender.onGenericNack.subscribe(({ lost }) => lost.forEach((number) => seen.asked.add(number)));
    iceTransport.connection.onData.subscribe((data) => {
      // The second byte holds the marker bit and the payload type; the marker is not set here, so
      // the plain type matches.
      if (data[1] === codecs[0]!.payloadType) seen.atPage.push(data);
    });
    return {
      seen,
      send: (count: number) =>
        iceTransport.connection.send(
          srtp.localContext.cipher.encryptRtp(headerOf(count), payloadOf(count), roundOf(count)),
        ),
      // No round is given here: the gateway has to work it out by itself.
      sendBack: (count: number) => gateway.dtlsTransport.sendRtp(payloadOf(count), headerOf(count)),
      isReadable(packet: Buffer, count: number): boolean {
        try {
          // The round is part of what SRTP authenticates, so a packet written with another one
          // throws.
          return !!srtp.remoteContext.cipher.decryptRtp(packet, roundOf(count));
        } catch {
          return false;
        }
      },
    };
  }

  // Steps forward stay below half a round, 30_000 at most, since a longer one can't be told from a
  // step back. In the fourth case 65_531 belongs to round 0 although 65_635 has already opened
  // round 1.
  it.each([
    ['nothing is lost', [65_534, 65_535, 65_536, 65_537]],
    ['the line is gone for some seconds', [65_299, 65_300, 65_600, 65_601]],
    ['the first of the round is sent again', [65_535, 65_536, 65_700, 65_536, 65_701]],
    ['one of the round before is sent again', [65_530, 65_540, 65_635, 65_531, 65_636]],
    ['it is the second time', [65_535, 65_536, 90_000, 120_000, 131_000, 131_200]],
  ])('carries a stream on, both ways, when %s', async (_, counts) => {
    const { seen, send, sendBack, isReadable } = await camera();
    for (const count of counts) {
      await send(count);
      await sendBack(count);
    }
    await expect.poll(() => seen.atPage.length, PATIENCE).toBe(counts.length);
    expect(counts.filter((count, n) => isReadable(seen.atPage[n]!, count))).toEqual(counts);
    await expect.poll(() => seen.atGateway, PATIENCE).toEqual(counts);
  });

  // Counts 65_535 and 65_538 are missing in the first case, which the wire calls 65_535 and 2. A
  // set holds them, as the same number may be asked for repeatedly.
  it.each([
    ['the last of the round is lost', [65_534, 65_536, 65_537, 65_539], [65_535, 2]],
    ['an old one comes twice', [65_534, 65_535, 65_536, 65_537, 65_534, 65_539], [2]],
  ])('goes on asking for what is missing when %s', async (_, counts, missing) => {
    const { seen, send } = await camera();
    for (const count of counts) await send(count);
    await expect.poll(() => seen.asked, PATIENCE).toEqual(new Set(missing));
  });
});
