import type { CaptureSource } from '../messages';

/** What the engine needs of the shell, because a page can't do it. */
export interface EngineHost {
  /** The way to add text to that file; none for a path that is not one of the shell's logs. */
  openLog(path: string): ((text: string) => void) | undefined;
  listSources(): Promise<CaptureSource[]>;
  /** Of the whole machine, in per cent. */
  cpuUsage(): Promise<number>;
}
