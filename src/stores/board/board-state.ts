import { action, computed, makeObservable, observable, observableRef, runInAction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { applianceToToolMap } from '../../services/board-tools';
import { isHostRole } from '../../session-core/enums';
import { RoomPhase, type GlobalState, type Room } from '../../whiteboard/types';
import type { AppStore } from '../root/app-store';
import type { BoardClient } from './board-client';
import type { SharedLists } from './shared-lists';
import { type BoardTool, toolsFor } from './tool-filter';
import { ZoomRuleController } from './zoom-rule';

interface Rgb {
  r: number;
  g: number;
  b: number;
}

/** "ended": the service has closed the board for this user, and nothing is tried any more. */
export type BoardLine = 'fine' | 'reconnecting' | 'ended';

const BLACK: Rgb = { r: 0, g: 0, b: 0 };
const PENS = new Set(Object.values(applianceToToolMap));

/** What the classroom knows of its board, and what the screens read of it. */
export abstract class BoardState extends ZoomRuleController {
  _boardClient?: BoardClient = undefined;
  /** The whiteboard room is joined and hasn't ended. */
  online = false;
  /** Whether what is drawn here reaches the class. */
  line: BoardLine = 'fine';
  /** The board may be shown. */
  ready = false;
  /** Uuids of the students who may write. */
  grantUsers: string[] = [];
  _grantPermission = false;
  /** The service has agreed that this user writes; a permission comes a moment before that. */
  isWritingConfirmed = false;
  /** Everybody is to see what the teacher sees. */
  follow = false;
  isFullScreen = false;

  allTools: BoardTool[] = [];
  selector = '';
  lineSelector = 'pen';
  strokeColor = BLACK;
  currentStrokeWidth = 0;
  activeMap: Record<string, boolean> = {};
  /** From 1; 0 before the join. */
  currentPage = 0;
  totalPage = 0;
  activeFooterItem = '';
  scale = 0;
  /** What was asked for while the line was away, by its kind: who clicks again means it once. */
  private readonly postponed = new Map<string, () => void>();

  constructor(readonly appStore: AppStore) {
    super();
    makeObservable<this, 'resetState'>(this, {
      _boardClient: observableRef,
      online: observable,
      line: observable,
      setLine: action,
      ready: observable,
      grantUsers: observableRef,
      _grantPermission: observable,
      isWritingConfirmed: observable,
      follow: observable,
      isFullScreen: observable,
      allTools: observableRef,
      selector: observable,
      lineSelector: observable,
      strokeColor: observableRef,
      currentStrokeWidth: observable,
      activeMap: observableRef,
      currentPage: observable,
      totalPage: observable,
      activeFooterItem: observable,
      scale: observable,
      boardClient: computed,
      hasPermission: computed,
      currentSelector: computed,
      boardPenIsActive: computed,
      currentColor: computed,
      tools: computed,
      zoomValue: computed,
      resetState: action,
    });
  }

  get boardClient(): BoardClient | undefined {
    return this._boardClient;
  }

  /** None before the first join. */
  get room(): Room | undefined {
    return this.boardClient?.room;
  }

  get globalState(): GlobalState {
    return this.room!.state.globalState;
  }

  get localUserUuid(): string {
    return this.appStore.userUuid;
  }

  get userRole(): number {
    return this.appStore.userRole;
  }

  get roomType(): number {
    return this.appStore.roomType;
  }

  /** The local user may write. */
  get hasPermission(): boolean {
    return isHostRole(this.userRole) || this._grantPermission;
  }

  get currentSelector(): string {
    return this.selector;
  }

  get boardPenIsActive(): boolean {
    return PENS.has(this.selector);
  }

  /** "#rrggbb". */
  get currentColor(): string {
    const { r, g, b } = this.strokeColor;
    return `#${[r, g, b].map((part) => part.toString(16).padStart(2, '0')).join('')}`;
  }

  get tools(): BoardTool[] {
    const { roomType, userRole } = this.appStore.roomInfo;
    const hasPermission = this.hasPermission && this.isWritingConfirmed;
    return toolsFor({ roomType, userRole, hasPermission }, this.allTools, this.ready);
  }

  /** In per cent. Two steps out make 0.64 and a hair more, which is 64 and not 65. */
  get zoomValue(): number {
    return Math.ceil(Number((100 * this.scale).toFixed(6)));
  }

  setLine(line: BoardLine): void {
    this.line = line;
  }

  /** Of a joined room. */
  protected get lists(): SharedLists {
    return this.boardClient!.lists!;
  }

  /** The room, when this user may change it now. */
  protected get writableRoom(): Room | undefined {
    const { room } = this;
    return room?.isWritable && room.phase === RoomPhase.Connected ? room : undefined;
  }

  /** The line is away, and this user's member is still in the room. */
  protected get isWriterAway(): boolean {
    return this.room?.phase === RoomPhase.Reconnecting && this.room.isWritable;
  }

  /** For the line's return. Whoever may not write, or has lost the board for good, has nothing to wait for. */
  protected postpone(kind: string, deed: () => void): void {
    if (this.isWriterAway) this.postponed.set(kind, deed);
  }

  protected makeUp(): void {
    const deeds = [...this.postponed.values()];
    this.postponed.clear();
    for (const deed of deeds)
      try {
        if (this.writableRoom) runInAction(deed);
      } catch (error) {
        // The others are still wanted.
        BizLogger.warn('[board] not made up for', error);
      }
  }

  protected resetState(): void {
    this.postponed.clear();
    this.activeMap = {};
    this.currentPage = 0;
    this.totalPage = 0;
    this.selector = '';
    this.scale = 1;
    this.strokeColor = BLACK;
    this.isFullScreen = false;
    this.follow = false;
    this._grantPermission = false;
    this.isWritingConfirmed = false;
    this.ready = false;
    this.online = false;
    this.line = 'fine';
    this.grantUsers = [];
  }
}
