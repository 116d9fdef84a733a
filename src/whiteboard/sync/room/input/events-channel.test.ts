/*
 * Plays short scripts of pointer events from two views through one channel and compares what two
 * recording outputs are told. The script can also switch the tool or remove a view between events.
 * Each case gets a fresh channel, so no press or route carries over.
 */
import { describe, expect, it } from 'vitest';
import { RurorozirEventKind as Kind } from '../../../display/engine/input/rurorozir-event';
import { EventsChannel, InputRoute } from './events-channel';

const { MouseDown: down, MouseMove: move, MouseUp: up, MouseLeave: leave } = Kind;
const { SortedTouchStart: touch, SortedTouchEnd: lift } = Kind;

/**
 * A pair is an event of a view; a bare word changes the set-up and sends nothing by itself.
 */
type Step = readonly [view: 'a' | 'b', kind: Kind] | 'pen' | 'eraser' | 'release b';

/** What the tools are told while two views are used. */
function play(steps: readonly Step[]): string[] {
  const told: string[] = [];
  let tool = InputRoute.NewPencil;
  // The channel asks for the tool as it passes on an event, so a switch shows only with the next
  // one.
  const channel = new EventsChannel(() => tool);
  const inputs = { a: channel.createInput(), b: channel.createInput() };
  // As object keys the routes turn into strings, and Number turns them back for the channel's map.
  const names = { [InputRoute.NewPencil]: 'pen', [InputRoute.Others]: 'eraser' } as const;
  for (const [route, name] of Object.entries(names))
    channel.putOutput(Number(route), {
      onStart: () => void told.push(`${name} start`),
      onEvent: ({ kind }) => void told.push(`${name} ${kind}`),
      onCancel: () => void told.push(`${name} cancel`),
    });
  for (const step of steps) {
    if (step === 'pen') tool = InputRoute.NewPencil;
    else if (step === 'eraser') tool = InputRoute.Others;
    else if (step === 'release b') channel.removeInput(inputs.b);
    else {
      // Any point will do, as the channel looks only at the kind of an event.
      const point = { x: 0, y: 0 };
      inputs[step[0]].pushEvent({
        kind: step[1],
        isOnScreen: true,
        pointOnScreen: point,
        pointOnScene: point,
      });
    }
  }
  return told;
}

describe('the input of several views', () => {
  // A change of route swallows a hover: in the second case the first move only settles on the pen,
  // so the press arrives as "pen mouseDown" and not as "pen start". In the third, the move after
  // the switch becomes "pen cancel" and "eraser start". In the fourth, the release still cancels
  // the pen, because the press is marked as over only after the event is passed on.
  it.each<[what: string, steps: Step[], told: string[]]>([
    [
      'begins with the first touch, which no hover went before',
      [
        ['a', touch],
        ['a', lift],
      ],
      ['pen start', 'pen sortedTouchEnd'],
    ],
    [
      'begins with the first press after another tool was taken',
      [['a', move], ['a', down], ['a', up], 'eraser', ['a', down], ['a', up]],
      ['pen mouseDown', 'pen mouseUp', 'eraser start', 'eraser mouseUp'],
    ],
    [
      'goes to the new tool when it changes during a press',
      [['a', down], 'eraser', ['a', move], ['a', up]],
      ['pen start', 'pen cancel', 'eraser start', 'eraser mouseUp'],
    ],
    [
      'begins nothing when the tool changes right before the end of a press',
      [['a', down], 'eraser', ['a', up], ['a', move]],
      ['pen start', 'pen cancel', 'eraser mouseMove'],
    ],
    [
      'tells the new tool that the pointer leaves',
      [['a', move], 'eraser', ['a', leave]],
      ['eraser mouseLeave'],
    ],
    [
      'is that of the view that was pressed first',
      [
        ['a', down],
        ['b', down],
        ['b', move],
        ['b', up],
        ['a', up],
        ['b', move],
      ],
      ['pen start', 'pen mouseUp', 'pen mouseMove'],
    ],
    ['survives the end of another view', [['a', down], 'release b', ['a', up]], ['pen start', 'pen mouseUp']],
  ])('%s', (_what, steps, told) => expect(play(steps)).toEqual(told));
});
