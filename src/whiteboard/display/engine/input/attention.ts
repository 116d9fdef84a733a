/**
 * Whether the user is at a board: from a press or the focus in the application around it, until one
 * elsewhere in the page. The application marks its element with `data-board-scope`; without one, only the
 * board itself counts.
 */
export class Attention {
  private isHeld = false;

  watch(board: HTMLElement, signal: AbortSignal): void {
    const note = (event: Event) => {
      const target = event.target as HTMLElement;
      const isInside = event.composedPath().includes(scopeOf(board));
      // There the focus goes by itself, as when the field that had it is gone.
      const isHome = target.tabIndex < 0 && (isInside || target.contains(board));
      if (event.type === 'focusin' && isHome) return;
      this.isHeld = isInside && (board.contains(target) || !target.matches('input, textarea'));
    };
    for (const type of ['pointerdown', 'focusin'])
      window.addEventListener(type, note, { capture: true, signal });
  }

  get isAtBoard(): boolean {
    return this.isHeld;
  }
}

export const scopeOf = (board: Element): Element => board.closest('[data-board-scope]') ?? board;
