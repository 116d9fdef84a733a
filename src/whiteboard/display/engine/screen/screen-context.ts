/**
 * Carried by every screen and read by every renderer. Replaced as a whole, never changed. Here stands what
 * the engine reads itself; it knows no board, so the board's renderers add their members in
 * render/views/screen-context.ts.
 */
export interface ViewScreenContext {
  convertIdToUrl(url: string): string;
}
