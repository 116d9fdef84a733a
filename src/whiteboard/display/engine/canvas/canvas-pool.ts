export type Context2D = CanvasRenderingContext2D;

export interface CanvasRecord {
  canvas: HTMLCanvasElement;
  context: Context2D;
}

/** More would keep memory that nobody asks for again. */
const MAX_FREE = 16;

/** Canvases are dear to make: tiles hand theirs on. */
export class CanvasPool {
  private free: CanvasRecord[] = [];

  /** Empty, in the given size. */
  pull(width: number, height: number): CanvasRecord {
    const record = this.free.pop() ?? create();
    // Setting a size also empties the canvas.
    record.canvas.width = width;
    record.canvas.height = height;
    return record;
  }

  push(record: CanvasRecord): void {
    if (this.free.length < MAX_FREE) this.free.push(record);
    else release(record);
  }

  clear(): void {
    for (const record of this.free.splice(0)) release(record);
  }
}

function create(): CanvasRecord {
  const canvas = document.createElement('canvas');
  const context = canvas.getContext('2d');
  if (!context) throw new Error('cannot find 2d context from canvas');
  return { canvas, context };
}

/** Some browsers keep a canvas's memory until they collect garbage; an empty one has none. */
function release({ canvas }: CanvasRecord): void {
  canvas.width = canvas.height = 0;
}
