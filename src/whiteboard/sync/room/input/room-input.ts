/*
 * Gives the views of the hub an input each, picks by the tool in hand where their events go, and
 * passes the commits that come back to onCommit. Tool, writable view and permission are asked for
 * anew as events come in, since they may change in between. While the client may not write, the
 * tools get nothing, and the end of a press waits for resume.
 */
import { RurorozirEventKind as Kind } from '../../../display/engine/input/rurorozir-event';
import type {
  BezierCurvePainter,
  CameraStateRecord,
  EraserRadiusCursor,
  RurorozirEvent,
  ViewImplement,
  ViewsHub,
} from '../../../display/index';
import type { Point } from '../../../primitives';
import { ApplianceNames } from '../../model/appliances/appliance-names';
import type { ApplianceManager, Commit, ModelMouseEvent } from '../../model/index';
import { BezierPencilAppliance } from '../pencil/bezier-pencil-appliance';
import { CustomInputImplement } from './custom-input';
import { HeldLock } from './held-lock';
import { EventsChannel, InputRoute, type EventsInput } from './events-channel';
import {
  MouseEventChannel,
  MouseEventKind,
  type MouseEventDelegate,
  type ReceiveMouseEvent,
} from './mouse-event-channel';
import type { PencilOptions } from './pencil-options';
import { ViewStateObserver } from './view-state-observer';

/**
 * HeldLock gets this object whole and calls canWrite, memberId and onCommit as loose functions, so
 * they must not rely on `this`. The same goes for onReceivedHandMouseEvent.
 */
export interface RoomInputOptions {
  model: ApplianceManager;
  /** Whether this client may change the model right now. */
  canWrite(): boolean;
  /** This client's own; none while it only reads. */
  memberId(): number | undefined;
  viewsHub: ViewsHub;
  cameraObserver: { readonly cameraState: CameraStateRecord };
  pencilOptions: PencilOptions;
  bezierCurvePainter: BezierCurvePainter | null;
  eraserRadiusCursor: EraserRadiusCursor;
  convertPointToScene(x: number, y: number): Point;
  /**
   * Gets KeyDown and KeyUp alike, from whichever view, whether or not the client may write.
   */
  onKeyPressed(event: RurorozirEvent): void;
  /**
   * Gets its events straight from the EventsChannel: no MouseEventChannel thins them out, and
   * canWrite is not asked.
   */
  onReceivedHandMouseEvent(event: RurorozirEvent): void;
  onCommit(committer: Commit): void;
}

const PENCIL_KINDS: Record<MouseEventKind, Kind> = {
  [MouseEventKind.Down]: Kind.MouseDown,
  [MouseEventKind.Move]: Kind.MouseMove,
  [MouseEventKind.Up]: Kind.MouseUp,
  [MouseEventKind.Leave]: Kind.MouseLeave,
};

/**
 * Compared with the kind of the source, so a mouse button that goes up brings no Leave: that
 * pointer still hovers.
 */
const FINGER_UPS = [Kind.SortedTouchEnd, Kind.SortedTouchCancel];

/**
 * The channel's kind decides, because onCancel makes an Up of whatever event it gets: a MouseMove
 * there becomes MouseUp. Only a touch cancel keeps its own kind, which Up would otherwise hide
 * from the pencil.
 */
const pencilKindOf = (kind: MouseEventKind, source: RurorozirEvent): Kind =>
  source.kind === Kind.SortedTouchCancel ? source.kind : PENCIL_KINDS[kind];

/**
 * Carries the pointer and the keys of a room's views into its model:
 *
 *     view ─▶ EventsChannel ─┬─▶ MouseEventChannel ─▶ BezierPencilAppliance ─▶ model
 *      one press at a time   ├─▶ MouseEventChannel ─▶ the model's own tools
 *                            └─▶ the room's hand
 */
export class RoomInput {
  readonly viewStateObserver: ViewStateObserver;
  readonly bezierPencilAppliance: BezierPencilAppliance;
  readonly customInput: CustomInputImplement;
  readonly heldLock: HeldLock;
  private readonly inputs = new Map<string, EventsInput>();
  private readonly views = new Map<string, ViewImplement>();
  private readonly eventsChannel = new EventsChannel((input) => this.routeOf(input));
  private readonly channels: readonly MouseEventChannel[];
  /** The end of a press that came when nothing could be written. */
  private heldUp: (() => void) | undefined;

  constructor(private readonly options: RoomInputOptions) {
    const { model, viewsHub, cameraObserver, pencilOptions, bezierCurvePainter, canWrite } = options;
    // The observer may ask isPressed while it is being built, as its reaction fires at once. The
    // field eventsChannel is set before this body runs, so it can answer.
    this.viewStateObserver = new ViewStateObserver(viewsHub, model, () => this.eventsChannel.isPressed);
    this.heldLock = new HeldLock(options);
    this.bezierPencilAppliance = new BezierPencilAppliance(
      model,
      cameraObserver,
      pencilOptions,
      bezierCurvePainter,
      canWrite,
    );
    // The true lets a pressed pencil's moves skip the invoker. Moves of the other tools that hit
    // the same things are held to one in 16 ms while pressed.
    const pencil = this.createChannel(
      (kind, event, source) =>
        this.bezierPencilAppliance.pushRurorozirMouseEvent(pencilKindOf(kind, source), event),
      true,
    );
    const others = this.createChannel((kind, event) => this.callModel(kind, event));
    this.channels = [pencil, others];
    this.eventsChannel.putOutput(InputRoute.NewPencil, pencil);
    this.eventsChannel.putOutput(InputRoute.Others, others);
    const hand = options.onReceivedHandMouseEvent;
    this.eventsChannel.putOutput(InputRoute.Hand, { onStart: hand, onEvent: hand });
    viewsHub.callbacks.on('onRurorozirEvent', this.onRurorozirEvent);
    viewsHub.callbacks.on('onCreatedView', this.onCreatedView);
    viewsHub.callbacks.on('onReleasedView', this.onReleasedView);
    viewsHub.forEach(this.onCreatedView);
    this.customInput = new CustomInputImplement(
      this.eventsChannel.createInput(),
      options.convertPointToScene,
    );
  }

  /** To be called before new input is let in: a tool must not take it for more of the old press. */
  resume(): void {
    if (!this.options.canWrite()) return;
    // Cleared before it runs, so a resume called from within onCommit can't end the press twice.
    // The lock is refreshed last: the old press ends with the key as its tool last heard of it.
    const up = this.heldUp;
    this.heldUp = undefined;
    up?.();
    this.heldLock.refresh();
  }

  release(): void {
    const { callbacks } = this.options.viewsHub;
    this.viewStateObserver.release();
    // A move still waiting for its turn is dropped, not delivered.
    for (const channel of this.channels) channel.release();
    callbacks.off('onRurorozirEvent', this.onRurorozirEvent);
    callbacks.off('onCreatedView', this.onCreatedView);
    callbacks.off('onReleasedView', this.onReleasedView);
  }

  private readonly onRurorozirEvent = (view: ViewImplement, event: RurorozirEvent): void => {
    if (event.kind === Kind.KeyDown || event.kind === Kind.KeyUp) this.options.onKeyPressed(event);
    else this.inputs.get(view.id)?.pushEvent(event);
  };

  /**
   * Two maps, one each way: events find their input by the view's id, and routeOf finds the view
   * by the input's id. Both entries must come and go together.
   */
  private readonly onCreatedView = (view: ViewImplement): void => {
    const input = this.eventsChannel.createInput();
    this.inputs.set(view.id, input);
    this.views.set(input.id, view);
  };

  private readonly onReleasedView = (view: ViewImplement): void => {
    const input = this.inputs.get(view.id);
    if (!input) return;
    this.inputs.delete(view.id);
    this.views.delete(input.id);
    this.eventsChannel.removeInput(input);
  };

  /** Only the writable view draws. */
  private routeOf(input: EventsInput): InputRoute {
    const view = this.views.get(input.id);
    if (!view || view !== this.options.viewsHub.writableView) return InputRoute.Ignore;
    const tool = this.tool;
    if (tool === ApplianceNames.hand) return InputRoute.Hand;
    // With disableNewPencil the pencil goes to Others too, and the model draws with its own.
    return this.options.pencilOptions.shouldUseNewPencil(tool) ? InputRoute.NewPencil : InputRoute.Others;
  }

  private get tool(): ApplianceNames {
    return this.options.model.getMemberState().currentApplianceName;
  }

  private createChannel(
    handle: (kind: MouseEventKind, event: ModelMouseEvent, source: RurorozirEvent) => Commit | null,
    keepsEveryPoint = false,
  ): MouseEventChannel {
    const { viewsHub, eraserRadiusCursor } = this.options;
    const delegate: MouseEventDelegate = {
      getWritableScreen: () => viewsHub.writableView?.screen,
      getCurrentApplianceName: () => this.tool,
      getTargetsMap: (event) => viewsHub.writableView?.getTargetsMap(event),
    };
    const receive: ReceiveMouseEvent = (kind, eraserRadius, event, source) => {
      // Updated even when nothing may be written. A pressed eraser gives 8 for a mouse and 24 for
      // a finger; otherwise the radius is 0.
      eraserRadiusCursor.update(viewsHub.writableView?.divElement, source.pointOnScreen, eraserRadius);
      const act = () => {
        this.commit(handle(kind, event, source));
        // A finger that is up points at nothing.
        if (FINGER_UPS.includes(source.kind)) this.commit(handle(MouseEventKind.Leave, event, source));
      };
      // Down, Move and Leave are lost here. An Up is kept, as the model may still hold the press
      // open; a later one replaces it.
      if (this.options.canWrite()) act();
      else if (kind === MouseEventKind.Up) this.heldUp = act;
    };
    return new MouseEventChannel(delegate, receive, keepsEveryPoint);
  }

  private callModel(kind: MouseEventKind, event: ModelMouseEvent): Commit | null {
    const { model } = this.options;
    switch (kind) {
      case MouseEventKind.Down:
        return model.onMouseDown(event);
      case MouseEventKind.Move:
        return model.onMouseMove(event);
      case MouseEventKind.Up:
        return model.onMouseUp(event);
      case MouseEventKind.Leave:
        return model.onMouseLeave(event);
    }
  }

  private commit(committer: Commit | null): void {
    if (committer) this.options.onCommit(committer);
  }
}
