import { RurorozirEventKind as Kind } from '../../../display/engine/input/rurorozir-event';
import type { RurorozirEvent } from '../../../display/index';

/** Where the input of a view goes. */
export enum InputRoute {
  Hand = 0,
  NewPencil = 1,
  Others = 2,
  /** It still takes part in who may press, but reaches no tool. */
  Ignore = 3,
}

export interface EventsInput {
  readonly id: string;
  pushEvent(event: RurorozirEvent): void;
}

type Receive = (event: RurorozirEvent, input: EventsInput) => void;

/** A tool, or who stands for several. */
export interface EventsOutput {
  onStart?: Receive;
  onEvent?: Receive;
  onCancel?: Receive;
}

interface Entry {
  input: EventsInput;
  isPressed: boolean;
}

const DOWNS = [Kind.MouseDown, Kind.SortedTouchStart];
const MOVES = [Kind.MouseMove, Kind.MouseLeave, Kind.SortedTouchMove];
const UPS = [Kind.MouseUp, Kind.SortedTouchEnd, Kind.SortedTouchCancel];

const isDown = ({ kind }: RurorozirEvent): boolean => DOWNS.includes(kind);
const isUp = ({ kind }: RurorozirEvent): boolean => UPS.includes(kind);

/** Lets one of several inputs press at a time, and finds the output for each event. */
export class EventsChannel {
  private readonly inputs = new Map<string, Entry>();
  private readonly outputs = new Map<InputRoute, EventsOutput>();
  private lastId = 0;
  /** The input that holds the press; empty when none does. */
  private pressedInputId = '';
  isPressed = false;
  private route: InputRoute | undefined;

  constructor(private readonly outputSwitch: (input: EventsInput) => InputRoute) {}

  createInput(): EventsInput {
    const id = String(++this.lastId);
    const input = Object.freeze({ id, pushEvent: (event: RurorozirEvent) => this.receive(event, id) });
    this.inputs.set(id, { input, isPressed: false });
    return input;
  }

  removeInput(input: EventsInput): void {
    if (this.inputs.get(input.id)?.input !== input) return;
    this.inputs.delete(input.id);
    if (this.pressedInputId === input.id) this.pressedInputId = '';
  }

  putOutput(route: InputRoute, output: EventsOutput): void {
    this.outputs.set(route, output);
  }

  private receive(event: RurorozirEvent, id: string): void {
    const entry = this.inputs.get(id);
    if (!entry) return;
    const isHolder = this.pressedInputId === id;
    if (isDown(event)) {
      const isFree = this.pressedInputId === '';
      if (isFree) this.pressedInputId = id;
      this.pushAndMark(event, entry, isFree, true);
    } else if (isUp(event)) {
      if (isHolder) this.pressedInputId = '';
      this.pushAndMark(event, entry, isHolder, false);
    } else if (MOVES.includes(event.kind)) {
      const isHover = this.pressedInputId === '' && !entry.isPressed;
      if (isHover || isHolder) this.push(event, entry.input);
    }
  }

  private pushAndMark(event: RurorozirEvent, entry: Entry, isMine: boolean, isPressed: boolean): void {
    try {
      if (isMine) this.push(event, entry.input);
    } finally {
      entry.isPressed = isPressed;
      this.isPressed = isPressed;
    }
  }

  private push(event: RurorozirEvent, input: EventsInput): void {
    const route = this.outputSwitch(input);
    const output = this.outputs.get(route);
    if (route === this.route) return output?.onEvent?.(event, input);
    const previous = this.route === undefined ? undefined : this.outputs.get(this.route);
    this.route = route;
    if (this.isPressed) previous?.onCancel?.(event, input);
    // Touch has no hover that would switch the route first; and what is up already begins nothing.
    if (isDown(event) || (this.isPressed && !isUp(event))) output?.onStart?.(event, input);
    // No hover follows a pointer that has left: the others would see it there for good.
    else if (event.kind === Kind.MouseLeave) output?.onEvent?.(event, input);
  }
}
