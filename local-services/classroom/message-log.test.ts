import { expect, it } from 'vitest';
import { RoomCommand, type EduChannelMessage } from '../../src/wire/room';
import { MessageLog } from './message-log';

it('gives what somebody missed in pages without a gap, and says when that is too long ago', () => {
  const log = new MessageLog();
  for (let i = 1; i <= 2250; i++) log.add(RoomCommand.chat, {});
  expect(log.page(250)).toBeNull();
  const numbers: number[] = [];
  for (let next: number | undefined = 2050; next !== undefined;) {
    const page: ReturnType<MessageLog['page']> = log.page(next);
    numbers.push(...(page!.list as EduChannelMessage[]).map(({ sequence }) => sequence));
    next = page!.nextId;
  }
  expect(numbers).toEqual(Array.from({ length: 201 }, (_, i) => 2050 + i));
  expect(log.page(2251)).toEqual({ list: [] });
});
