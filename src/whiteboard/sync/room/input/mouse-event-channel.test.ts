import { expect, it } from 'vitest';
import { RurorozirEventKind as Kind } from '../../../display/engine/input/rurorozir-event';
import type { ScreenImplement } from '../../../display/index';
import { ApplianceNames } from '../../model/appliances/appliance-names';
import { MouseEventChannel } from './mouse-event-channel';

it('ends a quick drag where the pointer lets go', () => {
  const received: string[] = [];
  const delegate = {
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
  push(Kind.MouseDown, 0);
  for (const x of [50, 100]) push(Kind.MouseMove, x);
  push(Kind.MouseUp, 100);
  expect(received).toEqual(['down 0', 'move 100', 'up 100']);
});
