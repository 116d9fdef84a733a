/*
 * Runs a sample browser offer, whole or slightly altered, through the functions that measure,
 * narrow and question it. Alterations are made on the text itself, so each case differs from the
 * sample only in the lines it is about.
 */
import { describe, expect, it } from 'vitest';
import { browserOffer } from '../testing/offer';
import { checkSize, narrowOffer, offersCodec, sendingKinds } from './offer';

/**
 * Splitting removes the "m=", so a section begins with its kind.
 */
const section = (sdp: string, kind: string) => sdp.split('m=').find((text) => text.startsWith(kind))!;

describe('offers', () => {
  it.each([
    ['vp8', '96'],
    ['h264', '108'],
  ])('are cut down to opus and %s, and to the first stream of each', (codec, type) => {
    const narrowed = narrowOffer(browserOffer, codec);
    expect(section(narrowed, 'audio')).toMatch(/^audio 9 UDP\/TLS\/RTP\/SAVPF 111\r\n/);
    expect(narrowed).toContain('a=fmtp:111 minptime=10');
    const video = section(narrowed, 'video');
    expect(video).toMatch(new RegExp(`^video 9 UDP/TLS/RTP/SAVPF ${type}\r\n`));
    expect(video.match(/a=rtpmap:\d+/g)).toEqual([`a=rtpmap:${type}`]);
    expect(video).toContain(`a=rtcp-fb:${type} nack pli`);
    // The pattern would also find `a=ssrc-group` lines, so this shows that the groups are gone
    // with the other streams.
    expect(video.match(/a=ssrc.*/g)).toEqual(['a=ssrc:1001 cname:PSmtx']);
    expect(narrowed).not.toContain('transport-');
  });

  it('name no stream where they only receive', () => {
    // Without this a receiving page's stream number would be taken for one that it sends.
    expect(narrowOffer(browserOffer.replaceAll('a=sendrecv', 'a=recvonly'), 'vp8')).not.toContain('a=ssrc');
  });

  it('name no address of the page', () => {
    const candidate = 'a=candidate:1 1 udp 1 4f0c.local 9 typ host\r\na=end-of-candidates\r\n';
    expect(narrowOffer(browserOffer + candidate, 'vp8')).toBe(narrowOffer(browserOffer, 'vp8'));
  });

  it('with more sections than anybody needs are refused', () => {
    // 31 copies and the audio and camera sections already there exceed the limit of 32.
    const camera = `m=${browserOffer.split('m=').at(-1)}`;
    expect(() => checkSize(browserOffer + camera.repeat(31))).toThrow('too many');
    expect(() => checkSize(browserOffer)).not.toThrow();
  });

  it('without the wanted codec are refused', () => {
    // Both look the codec up the same way, but only narrowing treats its absence as an error.
    expect(offersCodec(browserOffer, 'av1')).toBe(false);
    expect(() => narrowOffer(browserOffer, 'av1')).toThrow('no av1');
  });

  it.each([
    ['sendrecv', true],
    ['sendonly', true],
    ['recvonly', false],
    ['inactive', false],
  ])('say with %s whether the camera is on', (direction, video) => {
    // Only the camera's direction is replaced, so audio has to stay true in each case.
    const [head, audio, camera] = browserOffer.split('m=');
    const offer = [head, audio, camera!.replace('a=sendrecv', `a=${direction}`)].join('m=');
    expect(sendingKinds(offer)).toEqual({ audio: true, video });
  });
});
