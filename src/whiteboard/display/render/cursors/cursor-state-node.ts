import { autorun } from 'mobx';
import type { MemberDisplayer } from '../../../sync/model/index';
import { AnimationMode } from '../../engine/camera/camera-state';
import type { ComponentDefinitionImplement, ComponentImplement, ScreenImplement } from '../../engine/index';
import type { CursorAdapter } from './cursor-adapter';
import type { CursorPayload } from './cursor-definition';

interface CursorNodeOptions {
  idPrefix: string;
  adapter: CursorAdapter;
  screen: ScreenImplement;
  definition: ComponentDefinitionImplement;
}

/** Farther than this, in screen pixels, a pointer left and came back: it didn't travel. */
const JUMP_PX = 600;

/** One member's cursor on a screen. It glides from report to report. */
export class CursorStateNode {
  private readonly component: ComponentImplement;
  private stop: () => void;

  constructor(
    private readonly options: CursorNodeOptions,
    private member: MemberDisplayer,
    private isFixed: boolean,
  ) {
    const { idPrefix, adapter, screen, definition } = options;
    const payload: CursorPayload = { adapter, member };
    this.component = screen.scene.addComponent({
      id: `${idPrefix}${member.memberId}`,
      definition,
      payload,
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
    this.component.payload = { adapter: this.options.adapter, member } satisfies CursorPayload;
    this.stop();
    this.stop = autorun(() => this.follow());
  }

  /** A screen of a new size shows another part of the scene: the cursor is there at once. */
  updateScreenSize(): void {
    this.component.moveTo(this.member.cursorX, this.member.cursorY, AnimationMode.Immediately);
  }

  remove(): void {
    this.stop();
    this.options.screen.scene.removeComponent(this.component);
  }

  private follow(): void {
    const { cursorX, cursorY, isCursorInScene } = this.member;
    const { originX, originY } = this.component;
    const way = Math.hypot(cursorX - originX, cursorY - originY) * this.options.screen.camera.scale;
    // Under a shared camera the board itself glides, and a gliding cursor would come late twice.
    const glides = isCursorInScene && way < JUMP_PX && !(this.isFixed && this.options.screen.isTransition);
    this.component.moveTo(cursorX, cursorY, glides ? AnimationMode.Continuous : AnimationMode.Immediately);
  }
}
