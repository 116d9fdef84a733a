/**
 * Whether the user is at a board: from a press or the focus in the application around it, until one
 * elsewhere in the page. The application marks its element with `data-board-scope`; without one, only the
 * board itself counts.
 */
export class Attention {
  private isHeld = false;

  watch(board: HTMLElement, signal: AbortSignal): void {
    const note = (event: Event) => (this.isHeld = event.composedPath().includes(scopeOf(board)));
    for (const type of ['pointerdown', 'focusin'])
      window.addEventListener(type, note, { capture: true, signal });
  }

  get isAtBoard(): boolean {
    return this.isHeld;
  }
}

export const scopeOf = (board: Element): Element => board.closest('[data-board-scope]') ?? board;
