import { afterAll, beforeAll, onTestFinished, vi } from 'vitest';
import type { Running } from '../../../local-services/main';
import { startServices } from '../../../local-services/testing/services';
import { BizLogger } from '../../services/biz-logger';
import { EduLogger } from '../../session-core';
import { CameraTransformation, type CameraStateRecord, type Size } from '../../whiteboard/types';
import type { BoardStore } from '../board';
import { Member } from './member';

export const PATIENCE = { timeout: 15_000, interval: 10 };

/** Services for all tests of a file, whose classes have a board. */
export function withBoards() {
  let services: Running;
  beforeAll(async () => {
    EduLogger.setLogLevel('None');
    BizLogger.setLogLevel(false);
    for (const level of ['debug', 'info', 'log'] as const)
      vi.spyOn(console, level).mockImplementation(() => {});
    // The camera glides; nobody looks.
    vi.stubGlobal('requestAnimationFrame', (draw: (now: number) => void) =>
      setTimeout(() => draw(performance.now()), 1),
    );
    vi.stubGlobal('cancelAnimationFrame', clearTimeout);
    await import('../board/board-client');
    services = await startServices();
    globalThis.LOCAL_SERVICES = { port: services.host.settings.port };
  });
  afterAll(() => services.close());
  return {
    /** Nobody, or one user, doesn't reach the board of a class for `hold` ms. */
    cut: async (room: string, hold: number, user?: string): Promise<void> => {
      const outage = { method: 'POST', body: JSON.stringify({ service: 'board', room, user, hold }) };
      await fetch(`${services.address}/test/drop`, outage);
    },
  };
}

/** What the stores watch the board's element with. */
class ElementWatch {
  static readonly listeners = new Map<unknown, () => void>();
  constructor(private readonly listener: () => void) {}
  observe(element: unknown): void {
    ElementWatch.listeners.set(element, this.listener);
  }
  disconnect(): void {}
}

interface Point {
  x: number;
  y: number;
}

/** Somebody in a class whose board has a size and a camera, but no page. */
export class Viewer {
  private readonly element = { clientWidth: 0, clientHeight: 0 };

  private constructor(
    readonly member: Member,
    readonly board: BoardStore,
  ) {
    const room = board.room!;
    vi.spyOn(room, 'bindHtmlElement').mockImplementation(() => {});
    vi.spyOn(room, 'refreshViewSize').mockImplementation(() =>
      this.view.screen.refreshSize(this.element.clientWidth, this.element.clientHeight),
    );
    vi.stubGlobal('ResizeObserver', ElementWatch);
    board.mount(this.element as HTMLElement);
  }

  /** In the class until the test is over. */
  static async enter(name: string, place: Parameters<typeof Member.inClass>[1], size: Size): Promise<Viewer> {
    const member = await Member.inClass(name, place);
    onTestFinished(() => member.act(() => member.room.leave()));
    const board = member.store.boardStore as BoardStore;
    await vi.waitUntil(() => board.totalPage, PATIENCE);
    const viewer = new Viewer(member, board);
    viewer.resize(size);
    return viewer;
  }

  /** Where it is, or where it glides to. */
  get camera(): CameraStateRecord {
    return this.view.screen.targetCamera;
  }

  get size(): Size {
    return { width: this.element.clientWidth, height: this.element.clientHeight };
  }

  get path(): string {
    return this.board.room!.state.sceneState.scenePath;
  }

  resize({ width, height }: Size): void {
    Object.assign(this.element, { clientWidth: width, clientHeight: height });
    ElementWatch.listeners.get(this.element)!();
  }

  /** As wheel, hand and fingers do. */
  scroll(x: number, y: number): void {
    const tell = (phase: CameraTransformation) =>
      this.view.callbacks.dispatch('onCameraTransform', (listener) => listener(phase));
    const { centerX, centerY } = this.camera;
    tell(CameraTransformation.Begin);
    this.view.screen.setCameraTransfrom({ centerX: centerX + x, centerY: centerY + y }, true);
    tell(CameraTransformation.End);
  }

  /** Makes a dot; the point is a share of the board's width and height. */
  write(x: number, y: number): void {
    const { centerX, centerY, scale } = this.camera;
    const { width, height } = this.size;
    const point = { x: centerX + ((x - 0.5) * width) / scale, y: centerY + ((y - 0.5) * height) / scale };
    const model = this.board.room!.applianceManager;
    model.createBezierCurve(point);
    model.completePencilPainting(point.x, point.y);
  }

  /** Draws, drags, wipes or clicks with the tool in hand, along points that are shares of the board's size. */
  press(...points: Point[]): void {
    const { onRurorozirEvent } = Reflect.get(this.view, 'delegate') as {
      onRurorozirEvent(event: object): void;
    };
    const push = (kind: string, { x, y }: Point) => {
      const pointOnScreen = { x: x * this.size.width, y: y * this.size.height };
      const pointOnScene = this.view.screen.convertPointToScene(pointOnScreen.x, pointOnScreen.y);
      onRurorozirEvent({ kind, isOnScreen: true, pointOnScreen, pointOnScene });
    };
    push('mouseDown', points[0]!);
    for (const point of points) push('mouseMove', point);
    push('mouseUp', points.at(-1)!);
  }

  /** Into the text that the text tool has begun. */
  type(originalText: string): void {
    const { screen } = this.view;
    const { observerId, updateTextarea } = screen.context;
    const isMine = (shape: object) => 'editedBy' in shape && shape.editedBy === observerId;
    const mine = this.board.room!.applianceManager.scene.components.find(isMine);
    const box = { scale: 1, width: 10 * originalText.length, height: 20, textLines: [], originalText };
    if (mine) updateTextarea?.(box, mine.identifier, originalText !== '');
  }

  private get view() {
    return this.board.room!.views!.views[0]!;
  }
}
