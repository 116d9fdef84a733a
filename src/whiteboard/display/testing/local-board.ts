/*
 * Runs a working whiteboard inside one page element, with no service behind it. Input goes round
 * in a circle: the view reports an event, `draw` turns it into a call on the board model, the
 * model's action comes out of the `Image`, and `LocalRoom` gives it back as a confirmed frame.
 * Actions of the other member enter through `act` and `actAll` and join the same numbered row of
 * frames. The room has to exist before the hub, whose context and plugin operator take the board
 * from it.
 */
import { createElement, type ReactNode } from 'react';
import type { BoardFrame, Json } from '../../../wire/board';
import { DeviceType } from '../../primitives';
import { Image, type GeneratedAction } from '../../sync/engine/index';
import library, { type ApplianceManager } from '../../sync/model/index';
import { ApplianceNames } from '../../sync/model/appliances/appliance-names';
import type { ModelMouseEvent } from '../../sync/model/index';
import type { RurorozirEvent } from '../engine/index';
import { RurorozirEventKind as Kind } from '../engine/input/rurorozir-event';
import {
  EnginesHub,
  FloatBar,
  FloatBarDelegateContext,
  injectCustomStyle,
  injectStyle,
  PluginManager,
  Rurorozir,
  standardizeCameraBound,
  standardizeFloatBarOptions,
  TextareaHubImplement,
  ViewsHub,
  type ViewsParams,
  type FloatBarDelegate,
  type Plugin,
  type ViewImplement,
} from '../index';
import { RenderEngine } from '../render/registry/engine-kind';
import { ScreenType } from '../render/style/screen-type';
import { ViewVisionMode } from '../render/views/view-options';
import type { ViewsHubState } from '../render/views/views-hub';

/** The member that this page belongs to, and somebody else in the room. */
export const ME = 1;
export const OTHER = 2;
const SESSIONS = { [ME]: 'mine', [OTHER]: 'other' };

/** A room without a service: own actions are confirmed at once, in their order. */
export class LocalRoom {
  readonly board: ApplianceManager;
  private readonly image: Image;
  /**
   * Number of the last frame. Both members share it, so the frames have one common order.
   */
  private frame = 0;
  /**
   * Counts the other member's actions alone; own actions bring their `c` with them.
   */
  private foreignCount = 0;

  constructor(deviceType = DeviceType.Desktop) {
    this.image = new Image({
      library,
      snapshotFrame: { snap: null, session: SESSIONS[ME], ack: 0, member: null },
      callbacks: {
        // Waits until the running code is done, so a confirmation never arrives inside the call
        // that caused it. The frame gets its number only then: when an own action is followed by
        // `act` in the same turn, the other member's frame comes first.
        onGeneratedActionFrame: (action) => queueMicrotask(() => this.confirm(action)),
        onCatchErrorWhenAppendFrame: (_frame, error) => reportError(error),
      },
    });
    // Both members enter before anything else, as frames 1 and 2. An `act` straight after the
    // constructor is therefore frame 3, with `c` 1.
    for (const a of [ME, OTHER] as const) {
      const user = { userId: `user${a}`, session: SESSIONS[a], payload: null };
      this.append({ a, s: SESSIONS[a], k: 'enter', user, device: deviceType });
    }
    this.image.setAllocatedUser(ME);
    this.board = this.image.trigger as ApplianceManager;
  }

  /** The other member does something. */
  act(operation: keyof ApplianceManager, ...p: unknown[]): void {
    this.append({
      a: OTHER,
      s: SESSIONS[OTHER],
      k: 'act',
      c: ++this.foreignCount,
      m: operation,
      p: p as Json[],
    });
  }

  /** Many actions of the other member, told as one. */
  actAll(actions: readonly (readonly [operation: keyof ApplianceManager, ...args: unknown[]])[]): void {
    // Each action still gets a frame number and a count of its own; only the call to the image is
    // shared. Straight after the constructor, three actions become frames 3 to 5 with `c` 1 to 3.
    const frames = actions.map(([m, ...p]) =>
      this.frameOf({ a: OTHER, s: SESSIONS[OTHER], k: 'act', c: ++this.foreignCount, m, p: p as Json[] }),
    );
    this.image.appendActionFrames(frames);
  }

  private confirm({ c, name: m, text }: GeneratedAction): void {
    // `text` is the list of arguments as JSON, and `c` goes back just as the image gave it.
    this.append({ a: ME, s: SESSIONS[ME], k: 'act', c, m, p: JSON.parse(text) as Json[] });
  }

  private append(content: object): void {
    this.image.appendActionFrames([this.frameOf(content)]);
  }

  private frameOf(content: object): BoardFrame {
    // `content` is spread last, so a `t`, `f` or `ts` in it would replace the one set here. The
    // frame number serves as the time too, which keeps frames independent of the real clock.
    return { t: 'f', f: ++this.frame, ts: this.frame, ...content } as BoardFrame;
  }
}

const STATE: ViewsHubState = {
  observerId: ME,
  forcePPTLandscape: false,
  disalbeImageHit: false,
  disableOthersSelectingBox: false,
  disableRurorozirEvent: false,
  cursorClass: 'cursor-pencil',
  cursorStyle: null,
};

export interface LocalBoardOptions {
  deviceType?: DeviceType;
  renderEngine?: RenderEngine;
  plugins?: readonly Plugin[];
  params?: Partial<ViewsParams>;
}

/**
 * Belongs to the module, so several boards in one page inject the styles only once.
 */
let isStyled = false;

/** A whole board in one page: a room, its views hub and a writable view, with the tools at work. */
export class LocalBoard {
  readonly room: LocalRoom;
  readonly hub: ViewsHub;
  readonly view: ViewImplement;
  readonly events: RurorozirEvent[] = [];

  constructor(element: HTMLElement, options: LocalBoardOptions = {}) {
    if (!isStyled) [injectStyle, injectCustomStyle].forEach((inject) => inject());
    isStyled = true;
    const { deviceType = DeviceType.Desktop, renderEngine = RenderEngine.Canvas, plugins = [] } = options;
    // Has to come first: `update` below binds a method of `this.board` at once, while `remove`
    // looks the board up at each call.
    this.room = new LocalRoom(deviceType);
    const operator = {
      isWritable: () => true,
      now: () => Date.now(),
      remove: (identifier: string) => this.board.removePlugin(identifier),
      update: this.board.updatePlugin.bind(this.board),
    };
    const registry = {
      findPlugin: (kind: string) => plugins.find((plugin) => plugin.kind === kind),
      getPluginContext: () => undefined,
    };
    this.hub = new ViewsHub(this.paramsOf(renderEngine, deviceType, options.params), STATE, {
      appVersion: '2.1.0',
      applianceManager: this.board,
      pluginManager: new PluginManager(operator, registry),
      dynamicPpt: null,
      bezierCurvePainter: null,
      engines: new EnginesHub(renderEngine),
    });
    this.view = this.hub.createView({ divElement: element });
    // The hub needs a writer: `useTool` changes the cursor of that view alone, and the text sizes
    // for the float bar are read from it.
    this.view.mode = ViewVisionMode.Writable;
    this.hub.callbacks.on('onRurorozirEvent', (view, event) => this.draw(view, event));
  }

  get board(): ApplianceManager {
    return this.room.board;
  }

  useTool(currentApplianceName: ApplianceNames): void {
    this.board.setMemberState({ currentApplianceName });
    // The model knows the tool but the cursor is the hub's, so both are told.
    this.hub.putState({ cursorClass: `cursor-${currentApplianceName}` });
  }

  private paramsOf(
    renderEngine: RenderEngine,
    deviceType: DeviceType,
    params: Partial<ViewsParams> = {},
  ): ViewsParams {
    // Swallows debug, info and warn messages, while errors still reach the console. `params` is
    // spread last below, so a caller's value replaces the default of the same name.
    const log = () => {};
    return {
      rurorozir: new Rurorozir(deviceType),
      logger: { debug: log, info: log, warn: log, error: (...values) => console.error(...values) },
      renderEngine,
      screenType: ScreenType.Desktop,
      autoResize: true,
      cameraBound: standardizeCameraBound(),
      disableOperations: false,
      willHideSelfCursor: true,
      wrappedComponents: [this.provideDelegate],
      fontFamily: 'sans-serif',
      floatBarClass: FloatBar,
      textareaHub: new TextareaHubImplement(),
      urlInterrupter: (url) => url,
      onTextareaUpdate: (box, identifier) => this.board.updateTextarea(box, identifier),
      ...params,
    };
  }

  /**
   * An arrow field keeps its `this` when React calls it as a component. Fields are set before the
   * constructor's body runs, so `paramsOf` can already use it.
   */
  private readonly provideDelegate = ({ children }: { children?: ReactNode }) =>
    createElement(FloatBarDelegateContext, { value: this.delegate }, children);

  /**
   * Built anew at each render of `provideDelegate`, so whatever reads the context renders again
   * with it.
   */
  private get delegate(): FloatBarDelegate {
    const { board, hub } = this;
    return {
      options: standardizeFloatBarOptions(true)!,
      delete: () => board.delete(),
      duplicate: () => board.duplicate(20, 20),
      lockImages: (locked) => board.lockImages(locked),
      moveSelectedComponentsToTop: () => board.moveSelectedComponentsToTop(),
      moveSelectedComponentsToBottom: () => board.moveSelectedComponentsToBottom(),
      updateTextareaFormat: (format) => {
        // Without a writable view or a textarea hub the sizes are an empty map, and the format is
        // still set.
        const sizes = hub.writableView?.screen.context.textareaHub?.getTextareaSizeMap(format) ?? {};
        board.updateTextareaFormat(format, sizes);
      },
      updateTextareaFontSize: (size) => board.updateTextareaFontSize(size),
    };
  }

  /** What a room does with the input of its writable view, without its limits. */
  private draw(view: ViewImplement, event: RurorozirEvent): void {
    // Recorded before the kind is looked at, so `events` also holds input that isn't passed to the
    // board.
    this.events.push(event);
    // The model works in scene coordinates, while the hit test below takes the point on the
    // screen. The two differ once the camera moves or zooms.
    const { x, y } = event.pointOnScene;
    const tool = this.board.getMemberState().currentApplianceName;
    const { pointOnScreen: point } = event;
    // Only these two tools are told what lies under the pointer. For the others `hits` stays empty
    // and the spread leaves `targetsMap` out of the event.
    const isHitting = tool === ApplianceNames.selector || tool === ApplianceNames.eraser;
    const hits = isHitting ? view.screen.hitTest(point.x, point.y, 6).map(({ id }) => id) : [];
    const targetsMap = isHitting ? view.getTargetsMap(event) : undefined;
    const mouse: ModelMouseEvent = { x, y, hitTestIdentifies: hits, ...(targetsMap && { targetsMap }) };
    // Mouse and touch end in the same three calls, so a finger draws as a mouse does. An event has
    // one kind, so at most one of these lines acts.
    if (event.kind === Kind.MouseDown || event.kind === Kind.SortedTouchStart) this.board.onMouseDown(mouse);
    if (event.kind === Kind.MouseMove || event.kind === Kind.SortedTouchMove) this.board.onMouseMove(mouse);
    if (event.kind === Kind.MouseUp || event.kind === Kind.SortedTouchEnd) this.board.onMouseUp(mouse);
  }
}
