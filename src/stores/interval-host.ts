/** Keeps periodic timers by name: a name never has two of them. */
export class IntervalHost {
  private readonly _intervalMap = new Map<string, ReturnType<typeof setInterval>>();

  addInterval(name: string, fn: () => void, ms: number): void {
    this.delInterval(name);
    this._intervalMap.set(name, setInterval(fn, ms));
  }

  delInterval(name: string): void {
    clearInterval(this._intervalMap.get(name));
    this._intervalMap.delete(name);
  }
}
