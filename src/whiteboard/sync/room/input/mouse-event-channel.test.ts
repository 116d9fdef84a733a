/*
 * Pushes hand-made events through a MouseEventChannel and checks which of them come out, and in
 * what order, once for a mouse and once for a finger.
 */
import { expect, it } from 'vitest';
import { RurorozirEventKind as Kind } from '../../../display/engine/input/rurorozir-event';
import type { ScreenImplement } from '../../../display/index';
import { ApplianceNames } from '../../model/appliances/appliance-names';
import { MouseEventChannel } from './mouse-event-channel';

it.each([
  ['mouse', Kind.MouseDown, Kind.MouseMove, Kind.MouseUp],
  ['finger', Kind.SortedTouchStart, Kind.SortedTouchMove, Kind.SortedTouchEnd],
])('makes little of a quick drag by %s, and ends it where that lets go', async (_device, down, move, up) => {
  const received: string[] = [];
  const delegate = {
    // An empty object will do for a screen: with the rectangle tool the channel never asks it for
    // hits.
    getWritableScreen: () => ({}) as ScreenImplement,
    getCurrentApplianceName: () => ApplianceNames.rectangle,
    getTargetsMap: () => undefined,
  };
  const channel = new MouseEventChannel(
    delegate,
    (kind, _radius, { x }) => void received.push(`${kind} ${x}`),
  );
  const push = (kind: Kind, x: number) => {
    const point = { x, y: 0 };
    channel.onEvent({ kind, isOnScreen: true, pointOnScreen: point, pointOnScene: point });
  };
  push(down, 0);
  for (const x of [50, 100]) push(move, x);
  push(up, 100);
  // The move to 50 still waited in a microtask when the one to 100 took its place, and the up
  // flushed that before itself.
  expect(received).toEqual(['down 0', 'move 100', 'up 100']);
  // It rests, and only its pressure changes.
  push(down, 100);
  push(move, 100);
  await Promise.resolve();
  expect(received.slice(3)).toEqual(['down 100']);
});
