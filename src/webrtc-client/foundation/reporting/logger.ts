/*
 * Gives each log line to the console, the upload queue, both or neither. The console depends on
 * this logger's level, the queue on the shared `UPLOAD_LOG` parameter. Queued lines stay put until
 * `startUpload` is called.
 */
import { redact } from '../../../base/redact';
import { SdkParameters } from '../parameters';
import { LogUpload } from './log-upload';

/**
 * The order counts: levels are compared as numbers, and `clamp` relies on DEBUG being lowest and
 * NONE highest.
 */
export enum LogLevel {
  DEBUG,
  INFO,
  WARNING,
  ERROR,
  NONE,
}

/**
 * NONE has no entry, so `log` must return before the lookup for such a line.
 */
const CONSOLE = {
  [LogLevel.DEBUG]: { channel: 'log', style: 'color: #64B5F6;' },
  [LogLevel.INFO]: { channel: 'log', style: 'color: #1E88E5; font-weight: bold;' },
  [LogLevel.WARNING]: { channel: 'warn', style: 'color: #FB8C00; font-weight: bold;' },
  [LogLevel.ERROR]: { channel: 'error', style: 'color: #B00020; font-weight: bold;' },
} as const;

const clamp = (level: number): LogLevel => Math.min(Math.max(level, LogLevel.DEBUG), LogLevel.NONE);

/** Local time of day with ms, for reading beside what the user tells. */
function timeOfDay(): string {
  const now = new Date();
  return `${now.toTimeString().slice(0, 8)}.${String(now.getMilliseconds()).padStart(3, '0')}`;
}

/** Logging never fails and never changes its arguments. */
export class SdkLogger {
  private logLevel = LogLevel.DEBUG;
  private readonly upload = new LogUpload();

  debug(...args: unknown[]): void {
    this.log(LogLevel.DEBUG, ...args);
  }
  info(...args: unknown[]): void {
    this.log(LogLevel.INFO, ...args);
  }
  warning(...args: unknown[]): void {
    this.log(LogLevel.WARNING, ...args);
  }
  error(...args: unknown[]): void {
    this.log(LogLevel.ERROR, ...args);
  }

  /** Every line is queued for upload, also one that is too quiet for the console. */
  log(level: number, ...args: unknown[]): void {
    const rank = clamp(level);
    // The first test is needed because a line of rank NONE would otherwise pass when the logger's
    // level is NONE too.
    const isPrinted = rank !== LogLevel.NONE && rank >= this.logLevel;
    if (!isPrinted && !SdkParameters.UPLOAD_LOG) return;
    const time = timeOfDay();
    const tag = `Orvana-SDK [${LogLevel[rank] ?? 'DEFAULT'}]:`;
    // Redacted once, ahead of both outputs, so neither gets the raw arguments.
    const clean = args.map(redact);
    if (SdkParameters.UPLOAD_LOG) this.upload.add(rank, [`${time} ${tag}`, ...clean]);
    if (!isPrinted) return;
    const { channel, style } = CONSOLE[rank];
    // `%c` consumes `style`, which therefore has to come right after the text.
    console[channel](`${time} %c${tag}`, style, ...clean);
  }

  setLogLevel(level: number): void {
    this.logLevel = clamp(level);
  }

  enableLogUpload(): void {
    SdkParameters.UPLOAD_LOG = true;
  }

  /**
   * Drops waiting lines and the batch being retried. A started upload stays started, so enabling
   * it again needs no new `startUpload`.
   */
  disableLogUpload(): void {
    SdkParameters.UPLOAD_LOG = false;
    this.upload.clear();
  }

  /** Without a host: uploads go out directly again. */
  setProxyServer(host?: string): void {
    this.upload.proxyServer = host;
  }

  startUpload(): void {
    this.upload.start();
  }
}

export const logger = new SdkLogger();
