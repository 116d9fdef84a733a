import { expect, test, vi } from 'vitest';
import {
  emitAsInvoker,
  emitAsPromise,
  type Question,
  safeEmitAsInvoker,
  safeEmitAsPromise,
  SdkEventEmitter,
} from './emitter';

interface Events {
  note: [text: string];
  ask: Question<[factor: number], number>;
}
type Listener = (text: string) => void;

test('a listener is held once per event, whichever way it was added first', () => {
  const emitter = new SdkEventEmitter<Events>();
  const stays = vi.fn<Listener>();
  emitter.on('note', stays);
  emitter.on('note', stays);
  emitter.once('note', stays);
  const goes = vi.fn<Listener>(() => emitter.emit('note', 'again'));
  emitter.once('note', goes);

  emitter.emit('note', 'first');
  expect(stays.mock.calls).toEqual([['first'], ['again']]);
  expect(goes).toHaveBeenCalledTimes(1);
  expect(emitter.getListeners('note')).toEqual([stays]);
});

test('an emission keeps the listeners that it began with', () => {
  const emitter = new SdkEventEmitter<Events>();
  const later = vi.fn<Listener>();
  const added = vi.fn<Listener>();
  emitter.on('note', () => {
    emitter.off('note', later);
    emitter.on('note', added);
  });
  emitter.on('note', later);
  emitter.emit('note', 'one');
  expect([later.mock.calls.length, added.mock.calls.length]).toEqual([1, 0]);
  emitter.emit('note', 'two');
  expect([later.mock.calls.length, added.mock.calls.length]).toEqual([1, 1]);
});

test('questions reach their listener with its own arguments and two callbacks', async () => {
  const emitter = new SdkEventEmitter<Events>();
  emitter.on('ask', (factor, answer, fail) => {
    if (factor < 0) fail(new Error('negative'));
    else if (factor < 100) answer(factor * 2);
    else setTimeout(() => answer(factor), 1);
  });
  expect(emitAsInvoker(emitter, 'ask', 21)).toBe(42);
  expect(emitAsInvoker(emitter, 'ask', 0)).toBe(0);
  expect(() => emitAsInvoker(emitter, 'ask', -1)).toThrow('negative');
  expect(() => safeEmitAsInvoker(emitter, 'ask', 100)).toThrow('handler is not sync');
  await expect(emitAsPromise(emitter, 'ask', 100)).resolves.toBe(100);
  await expect(safeEmitAsPromise(emitter, 'ask', -1)).rejects.toThrow('negative');
});

test('a question that nobody hears ends at once', async () => {
  const emitter = new SdkEventEmitter<Events>();
  expect(safeEmitAsInvoker(emitter, 'ask', 1)).toBeNull();
  await expect(safeEmitAsPromise(emitter, 'ask', 1)).resolves.toBeUndefined();
  await expect(emitAsPromise(emitter, 'ask', 1)).resolves.toBeUndefined();
});
