import { RurorozirEventKind as Kind } from '../../../display/engine/input/rurorozir-event';
import type { Point } from '../../../primitives';
import type { EventsInput } from './events-channel';

/** Points from the application: while one is down, nobody presses on a view. They reach no tool. */
export class CustomInputImplement {
  constructor(
    private readonly eventsInput: EventsInput,
    private readonly convertPointToScene: (x: number, y: number) => Point,
  ) {}

  inputDown(x: number, y: number): void {
    this.push(Kind.MouseDown, x, y);
  }
  inputMove(x: number, y: number): void {
    this.push(Kind.MouseMove, x, y);
  }
  inputUp(x: number, y: number): void {
    this.push(Kind.MouseUp, x, y);
  }

  private push(kind: Kind, x: number, y: number): void {
    const pointOnScene = this.convertPointToScene(x, y);
    this.eventsInput.pushEvent({ kind, isOnScreen: true, pointOnScreen: { x, y }, pointOnScene });
  }
}
