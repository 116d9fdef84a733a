/** Each level's rank: a line passes a mask when its level ranks at or above it. */
const LevelToIndexMap = { debug: 0, info: 1, warn: 2, error: 3 } as const;

export type LogLevel = keyof typeof LevelToIndexMap;

export const passes = (level: LogLevel, mask: LogLevel = 'info'): boolean =>
  LevelToIndexMap[level] >= LevelToIndexMap[mask];

export type Fields = Readonly<Record<string, unknown>>;

/** Takes the lines of loggers and the values of committers. */
export interface LoggerHub {
  log(event: string, level: LogLevel, message: string, context?: Fields): void;
  commit(event: string, fields: Fields): void;
  isSupportedEvents(name: string): boolean;
}

/** Prints to the page's console. */
export class DefaultLoggerHub implements LoggerHub {
  constructor(private readonly options: { prefix?: string; levelMask?: LogLevel } = {}) {}

  log(_event: string, level: LogLevel, message: string): void {
    const { prefix, levelMask } = this.options;
    if (!passes(level, levelMask)) return;
    if (prefix) console[level](prefix, message);
    else console[level](message);
  }

  commit(): void {}

  isSupportedEvents(): boolean {
    return true;
  }
}
