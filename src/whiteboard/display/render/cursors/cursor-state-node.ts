import { autorun } from 'mobx';
import type { Point } from '../../../primitives';
import type { MemberDisplayer, TextareaShape } from '../../../sync/model/index';
import { AnimationMode } from '../../engine/camera/camera-state';
import type { ComponentDefinitionImplement, ComponentImplement, ScreenImplement } from '../../engine/index';
import type { CursorAdapter, RoomBeside } from './cursor-adapter';
import type { CursorPayload } from './cursor-definition';
import { Presence } from './presence';

/** What a member types into on the shown page. */
export type TextOf = (member: MemberDisplayer) => TextareaShape | undefined;

interface CursorNodeOptions {
  idPrefix: string;
  adapter: CursorAdapter;
  screen: ScreenImplement;
  definition: ComponentDefinitionImplement;
  textOf: TextOf;
}

/** Farther than this, in screen pixels, a pointer left and came back: it didn't travel. */
const JUMP_PX = 600;

/** No mark is larger. While there is as much room, it needn't be drawn anew. */
const MARK_PX = { width: 300, height: 40 };

/** One member's cursor on a screen. It glides from report to report. */
export class CursorStateNode {
  private readonly component: ComponentImplement;
  private readonly presence = new Presence();
  private stop: () => void;

  constructor(
    private readonly options: CursorNodeOptions,
    private member: MemberDisplayer,
    private isFixed: boolean,
  ) {
    const { idPrefix, screen, definition } = options;
    this.component = screen.scene.addComponent({
      id: `${idPrefix}${member.memberId}`,
      definition,
      payload: this.payload,
      originX: member.cursorX,
      originY: member.cursorY,
      // What the adapter draws has a size of its own, which the scene doesn't know.
      disableVisionTrim: true,
    });
    this.stop = autorun(() => this.follow());
  }

  updateDisplayer(member: MemberDisplayer, isFixed: boolean): void {
    this.isFixed = isFixed;
    this.member = member;
    this.component.payload = this.payload;
    this.stop();
    this.stop = autorun(() => this.follow());
  }

  /** A screen of a new size shows another part of the scene: the cursor is there at once. */
  updateScreenSize(): void {
    const { x, y } = this.place;
    this.component.moveTo(x, y, AnimationMode.Immediately);
  }

  /** The board shows another page: nobody points at anything on it yet. */
  goToRest(): void {
    this.presence.goToRest();
  }

  remove(): void {
    this.stop();
    this.presence.goToRest();
    this.options.screen.scene.removeComponent(this.component);
  }

  private get payload(): CursorPayload {
    const { member, presence } = this;
    return { adapter: this.options.adapter, member, presence };
  }

  /** Who types has his mark below the text: his pointer lies on its first words. */
  private get place(): Point {
    const text = this.options.textOf(this.member);
    if (text) return { x: text.originX, y: text.originY + text.height };
    return { x: this.member.cursorX, y: this.member.cursorY };
  }

  private roomBeside({ x, y }: Point): RoomBeside {
    const { screen } = this.options;
    const pointer = screen.convertPointToScreen(x, y);
    return {
      right: Math.min(Math.round(screen.width - pointer.x), MARK_PX.width),
      below: Math.min(Math.round(screen.height - pointer.y), MARK_PX.height),
    };
  }

  private follow(): void {
    const { member, place } = this;
    const { originX, originY } = this.component;
    const way = Math.hypot(place.x - originX, place.y - originY) * this.options.screen.camera.scale;
    // Under a shared camera the board itself glides, and a gliding cursor would come late twice.
    const isCarried = this.isFixed && this.options.screen.isTransition;
    const glides = member.isCursorInScene && way < JUMP_PX && !isCarried;
    this.component.moveTo(place.x, place.y, glides ? AnimationMode.Continuous : AnimationMode.Immediately);
    const typed = this.options.textOf(member)?.textareaBox.originalText;
    this.presence.follow(member, typed, this.roomBeside(place));
  }
}
