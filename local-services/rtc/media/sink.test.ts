/*
 * Runs real Sink and Source objects on a made-up transceiver, without a network. Packets go from a
 * publisher through its Source into the Sink that follows it, and what the Sink sends lands in
 * arrays. Feedback runs the other way and comes out as key frame requests or repeated packets.
 */
import {
  Event,
  GenericNack,
  PictureLossIndication,
  RtcpSenderInfo,
  RtpHeader,
  RtpPacket,
  type RTCRtpTransceiver,
  type RtcpPacket,
  type RtcpSrPacket,
} from 'werift';
import { expect, it } from 'vitest';
import { Sink } from './sink';
import { Source } from './source';

const KEY = Buffer.from([0x10, 0x50]);
const PREDICTED = Buffer.from([0x10, 0x51]);

/** A receiver's video section, with what was sent on it. */
function receiver() {
  const sent: { header: RtpHeader; payload: Buffer }[] = [];
  const reports: RtcpSrPacket[] = [];
  const onRtcp = new Event<[RtcpPacket]>();
  const transceiver = {
    kind: 'video',
    codecs: [{ clockRate: 90_000, payloadType: 96 }],
    sender: { ssrc: 7, onRtcp },
    dtlsTransport: {
      // The push happens during the call itself, so a test can read the array at once, without
      // awaiting.
      sendRtp: async (payload: Buffer, header: RtpHeader) => void sent.push({ header, payload }),
      sendRtcp: async ([report]: [RtcpSrPacket]) => void reports.push(report),
    },
  };
  const feedback = (record: object) => onRtcp.execute({ feedback: record } as unknown as RtcpPacket);
  return { sink: new Sink(transceiver as unknown as RTCRtpTransceiver), sent, reports, feedback };
}

/** A publisher's video, with the key frames that were asked of it. */
function publisher(ssrc: number) {
  const asked: number[] = [];
  const source = new Source('vp8', (stream) => asked.push(stream));
  const send = (sequenceNumber: number, payload: Buffer, timestamp = 0) =>
    source.packet(new RtpPacket(new RtpHeader({ ssrc, sequenceNumber, timestamp }), payload));
  return { source, asked, send };
}

it('keeps one stream going while it waits for the key frame of another', () => {
  const { sink, sent, reports } = receiver();
  const [high, low] = [publisher(1), publisher(2)];
  sink.follow(high.source);
  high.send(100, PREDICTED);
  expect([sent, high.asked]).toEqual([[], [1]]);
  high.send(101, KEY, 5000);

  // Low has sent nothing yet, so its key frame can't be asked for before packet 9. High's 102
  // still goes out; low's 10 takes over, and high's 103 reaches nobody. So high 101 and 102, then
  // low 10 and 11, leave as 101 to 104.
  sink.follow(low.source);
  low.send(9, PREDICTED);
  high.send(102, PREDICTED, 8000);
  low.send(10, KEY, 777);
  high.send(103, PREDICTED);
  low.send(11, PREDICTED, 777);
  expect(sent.map(({ header }) => [header.sequenceNumber, header.ssrc, header.payloadType])).toEqual(
    [101, 102, 103, 104].map((number) => [number, 7, 96]),
  );
  const [, , first] = sent;
  low.source.report(new RtcpSenderInfo({ ntpTimestamp: 5n, rtpTimestamp: 777 }));
  expect(reports[0]?.senderInfo).toMatchObject({ ntpTimestamp: 5n, rtpTimestamp: first!.header.timestamp });

  sink.follow(null);
  low.send(12, KEY);
  expect(sent).toHaveLength(4);
});

it('sends again what the receiver has missed, and passes his wish for a key frame on', () => {
  const { sink, sent, feedback } = receiver();
  const camera = publisher(1);
  sink.follow(camera.source);
  camera.send(1, KEY);
  camera.send(2, PREDICTED);
  // Packet 1 is still kept and goes out again; nothing was sent as 400, so that number is passed
  // over.
  feedback(new GenericNack({ lost: [1, 400] }));
  expect(sent.map(({ header }) => header.sequenceNumber)).toEqual([1, 2, 1]);
  feedback(new PictureLossIndication({ senderSsrc: 1, mediaSsrc: 7 }));
  // This comes within the 300 ms pause of the source, so the publisher is asked only once.
  feedback(new PictureLossIndication({ senderSsrc: 1, mediaSsrc: 7 }));
  expect(camera.asked).toEqual([1]);
});

it('begins with a whole picture when its first packet comes last', () => {
  const { sink, sent } = receiver();
  const camera = publisher(1);
  sink.follow(camera.source);
  // None of these can begin a picture, so they wait. When 65535 comes, 0 and 1 follow it across
  // the wrap, while 65533 lies before it and is left out.
  for (const number of [65_533, 0, 1]) camera.send(number, PREDICTED);
  camera.send(65_535, KEY);
  camera.send(2, PREDICTED);
  camera.send(1, PREDICTED);
  expect(sent.map(({ header }) => header.sequenceNumber)).toEqual([65_535, 0, 1, 2]);
});
