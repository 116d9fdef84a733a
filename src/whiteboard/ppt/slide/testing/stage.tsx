/*
 * Renders one slide on several screens that share one state. A screen's write is recorded first
 * and, unless held back, delivered in a microtask; delivery replaces the shared state and redraws
 * the joined screens. A test calls `join` for each screen, and with `holding` set it calls
 * `deliver` to decide when and how many writes arrive.
 */
import { createRef } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { onTestFinished, vi } from 'vitest';
import type { SlideData } from '../../document';
import { RenderMode, type PptState, type SlideStateAdapter } from '../ppt-state';
import { Slide, type SlideProps } from '../slide';

/** A host for any number of screens. A write comes back to all of them when it is delivered. */
export class Stage {
  readonly writes: PptState[] = [];
  /** Keeps writes on their way until `deliver` is called. */
  holding = false;
  /** Who may write, the teacher first. */
  writers?: string[];
  private delivered = 0;
  private readonly screens = new Set<() => void>();

  constructor(
    private readonly data: SlideData,
    public state: PptState = {},
  ) {}

  get steps() {
    return this.state['deck-1']?.sequenceSteps;
  }

  deliver(count = Infinity): void {
    // `slice` fixes the batch first, so a write made during a redraw waits for a later delivery.
    for (const state of this.writes.slice(this.delivered, this.delivered + count)) {
      this.delivered++;
      // Screens get a copy, so nothing they change in it alters the recorded write.
      this.state = structuredClone(state);
      for (const draw of this.screens) draw();
    }
  }

  join(userId: string, own: Partial<SlideProps> = {}) {
    const element = document.body.appendChild(document.createElement('div'));
    const [root, ref] = [createRoot(element), createRef<Slide>()];
    const adapter = {
      setState: vi.fn<SlideStateAdapter['setState']>((_uuid, _index, state) => {
        this.writes.push(state);
        // `holding` is read when the microtask runs, not when the write is made. The first of
        // several such tasks delivers everything pending.
        queueMicrotask(() => this.holding || this.deliver());
      }),
      getWriters: () => this.writers,
      onPageToNext: vi.fn<() => void>(),
      onPageToPrev: vi.fn<() => void>(),
      onPageJumpTo: vi.fn<() => void>(),
    };
    const fixed = { data: this.data, stateAdapter: adapter, renderMode: RenderMode.Normal, userId };
    const draw = (changed?: Partial<SlideProps>) => {
      // Changes stay in `own`, so redraws caused by a delivery keep them.
      Object.assign(own, changed);
      flushSync(() => root.render(<Slide ref={ref} {...fixed} pptState={this.state} {...own} />));
    };
    const leave = () => {
      // `delete` succeeds once, so a test may leave early without a second unmount at its end.
      if (this.screens.delete(draw)) root.unmount();
      element.remove();
    };
    this.screens.add(draw);
    onTestFinished(leave);
    draw();
    const shape = (id: number) => element.querySelector<HTMLElement>(`[data-sp-id="${id}"]`)!;
    return { slide: ref.current!, element, adapter, shape, draw, leave };
  }
}
