import { textOfPath } from '../scenes/scene-path';
import type { Commit, Step, StepMap } from './steps';

/** Older steps are forgotten. */
const MOST_STEPS = 200;

/** One action of the room has a limit of a megabyte; a cleared board comes back in several. */
const CHUNK_LETTERS = 300_000;

export interface UndoStackOptions {
  /** Runs steps on every member's board. */
  execute(steps: StepMap): void;
  onCanUndoStepsUpdate(steps: number): void;
  onCanRedoStepsUpdate(steps: number): void;
}

interface Page {
  undo: Commit[];
  redo: Commit[];
}

function* chunksOf(steps: StepMap): Generator<StepMap> {
  let chunk: StepMap = {};
  let letters = 0;
  for (const [key, step] of Object.entries(steps)) {
    const size = JSON.stringify(step).length;
    if (letters > 0 && letters + size > CHUNK_LETTERS) {
      yield chunk;
      chunk = {};
      letters = 0;
    }
    chunk[key] = step;
    letters += size;
  }
  yield chunk;
}

const pathOf = ({ undo }: Commit): string | undefined => {
  const path = Object.values(undo)[0]?.path;
  return path && textOfPath(path);
};

/**
 * What this member can take back, page by page: nobody undoes what they don't see. A text in the
 * making counts as one step more; the room ends the edit, and so commits it, before it undoes.
 */
export class UndoStack {
  private readonly pages = new Map<string, Page>();
  /** Addresses by the uuid of their image. */
  private readonly pictures = new Map<unknown, string>();
  private scenePath = '';
  private hasText = false;
  private told = { undo: 0, redo: 0 };

  constructor(private readonly options: UndoStackOptions) {}

  get canUndoSteps(): number {
    return this.page(this.scenePath).undo.length + Number(this.hasText);
  }
  get canRedoSteps(): number {
    return this.page(this.scenePath).redo.length;
  }

  commit(commit: Commit): void {
    const page = this.page(pathOf(commit) ?? this.scenePath);
    page.undo = [...page.undo, commit].slice(-MOST_STEPS);
    page.redo = [];
    this.hasText = false;
    this.tell();
  }

  undo(): void {
    this.hasText = false;
    this.move('undo', 'redo');
  }

  redo(): void {
    this.move('redo', 'undo');
  }

  onTextareaUpdate(hasText: boolean): void {
    this.hasText = hasText;
    this.tell();
  }

  /** An image's step is recorded when it is inserted, before it has its picture. */
  onImageUploaded(uuid: string, src: string): void {
    this.pictures.set(uuid, src);
  }

  setCurrentScenePath(path: string): void {
    if (path === this.scenePath) return;
    this.scenePath = path;
    this.hasText = false;
    this.tell();
  }

  /** A commit changes sides only when its steps could be run. */
  private move(from: 'undo' | 'redo', to: 'undo' | 'redo'): void {
    const page = this.page(this.scenePath);
    const commit = page[from].at(-1);
    if (commit) {
      for (const steps of chunksOf(this.withPictures(commit[from]))) this.options.execute(steps);
      page[from].pop();
      page[to].push(commit);
    }
    this.tell();
  }

  private withPictures(steps: StepMap): StepMap {
    const complete = (step: Step): Step => {
      const imageSrc = this.pictures.get(step.create?.uuid);
      return step.create && imageSrc ? { ...step, create: { imageSrc, ...step.create } } : step;
    };
    return Object.fromEntries(Object.entries(steps).map(([key, step]) => [key, complete(step)]));
  }

  private page(path: string): Page {
    const known = this.pages.get(path);
    if (known) return known;
    const page = { undo: [], redo: [] };
    this.pages.set(path, page);
    return page;
  }

  private tell(): void {
    const { canUndoSteps: undo, canRedoSteps: redo } = this;
    const before = this.told;
    this.told = { undo, redo };
    if (undo !== before.undo) this.options.onCanUndoStepsUpdate(undo);
    if (redo !== before.redo) this.options.onCanRedoStepsUpdate(redo);
  }
}
