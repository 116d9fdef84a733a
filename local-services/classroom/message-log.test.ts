import { expect, it } from 'vitest';
import { RoomCommand, type RoomSequences } from '../../src/wire/room';
import { MessageLog } from './message-log';

const pageOf = (log: MessageLog, from: number) => JSON.parse(log.page(from)!) as RoomSequences;

function numbersFrom(log: MessageLog, from: number): number[] {
  const { list, nextId } = pageOf(log, from);
  const numbers = list.map(({ sequence }) => sequence);
  return nextId === undefined ? numbers : [...numbers, ...numbersFrom(log, nextId)];
}

it('gives what somebody missed in pages without a gap, and says when that is too long ago', () => {
  const log = new MessageLog();
  for (let i = 1; i <= 2250; i++) log.add(RoomCommand.chat, {});
  expect(log.page(250)).toBeNull();
  expect(numbersFrom(log, 2050)).toEqual(Array.from({ length: 201 }, (_, i) => 2050 + i));
  expect(pageOf(log, 2251)).toEqual({ list: [] });
});

it('never fills a page with more than a few megabytes', () => {
  const log = new MessageLog();
  for (let i = 1; i <= 8; i++) log.add(RoomCommand.custom, { text: 'x'.repeat(900_000) });
  expect(log.page(1)!.length).toBeLessThan(3_000_000);
  expect(numbersFrom(log, 1)).toHaveLength(8);
});
