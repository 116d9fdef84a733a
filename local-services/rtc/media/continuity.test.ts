/*
 * Places packets of several runs through one Continuity and checks the numbers and times the
 * receiver would see, including where both counts wrap.
 */
import { expect, it } from 'vitest';
import { Continuity } from './continuity';

const packet = (sequenceNumber: number, timestamp: number) => ({ sequenceNumber, timestamp });

it('joins runs of different sources without a gap, over the end of both counts', () => {
  const line = new Continuity(90_000);
  line.start(packet(65_534, 2 ** 32 - 3000), 1000);
  expect(line.place(packet(65_534, 2 ** 32 - 3000), 1000)).toEqual(packet(65_534, 2 ** 32 - 3000));
  expect(line.place(packet(65_535, 0), 1033)).toEqual(packet(65_535, 0));

  // The new run starts 100 ms after the last packet: at 90 kHz its time is 0 + 9000, and its
  // number follows 65_535 as 0.
  line.start(packet(40, 777), 1133);
  expect(line.place(packet(40, 777), 1133)).toEqual(packet(0, 9000));
  expect(line.place(packet(42, 3777), 1166)).toEqual(packet(2, 12_000));
  expect(line.place(packet(41, 777), 1170)).toEqual(packet(1, 9000));
  expect(line.place(packet(39, 500), 1170)).toBeNull();
});

it('takes packets for late ones only near the beginning of a run', () => {
  const line = new Continuity(90_000);
  line.start(packet(5, 0), 0);
  let broken = 0;
  // If the run's beginning stayed at 5, number 32_773 would already count as earlier and get null.
  for (let n = 5; n < 200_000; n++)
    if (line.place(packet(n & 0xffff, 0), 0)?.sequenceNumber !== (n & 0xffff)) broken++;
  expect(broken).toBe(0);
});
