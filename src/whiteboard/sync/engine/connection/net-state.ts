/** Tells when the page is back on the network. One for the page. */
export class NetState {
  private readonly listeners = new Set<() => void>();

  constructor() {
    globalThis.addEventListener?.('online', () => {
      for (const listener of this.listeners) listener();
    });
  }

  /** The result stops listening. */
  onOnline(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }
}
