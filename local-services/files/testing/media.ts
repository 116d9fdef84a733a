import { readFileSync } from 'node:fs';
import { crc32, deflateSync } from 'node:zlib';

const fixture = (name: string): Buffer => readFileSync(new URL(name, import.meta.url));

/** Ten seconds of a 440 Hz tone. */
export const smallMp3 = (): Buffer => fixture('tone.mp3');

/** Ten seconds, 160 by 90, with the same tone. VP9 and Opus: a browser without licensed codecs plays them too. */
export const smallMp4 = (): Buffer => fixture('film.mp4');

/** Three minutes with a beep now and then: it doesn't end under a test on a busy machine. */
export const longMp4 = (): Buffer => fixture('long-film.mp4');

/** The first frame of the tone holds no sound, but its length. */
const LENGTH_FRAME_BYTES = 180;

/** Three minutes of the tone. */
export const longMp3 = (): Buffer =>
  Buffer.concat(Array<Buffer>(18).fill(smallMp3().subarray(LENGTH_FRAME_BYTES)));

const uint32 = (value: number): Buffer => Buffer.from([value >>> 24, value >>> 16, value >>> 8, value]);

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), data]);
  return Buffer.concat([uint32(data.length), body, uint32(crc32(body))]);
}

const SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex');
const EIGHT_BIT_RGB = Buffer.from([8, 2, 0, 0, 0]);

/** A picture of one colour. */
export function smallPng({ width = 120, height = 80, color = [0, 160, 80] } = {}): Buffer {
  const row = [0, ...Array.from({ length: width }, () => color).flat()];
  return Buffer.concat([
    SIGNATURE,
    chunk('IHDR', Buffer.concat([uint32(width), uint32(height), EIGHT_BIT_RGB])),
    chunk('IDAT', deflateSync(Buffer.alloc(row.length * height, Buffer.from(row)))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}
