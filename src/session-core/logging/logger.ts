import { hosts } from '../../wire/settings';
import { EduLogLevel } from '../enums';
import { GenericError } from '../errors';
import { hookConsole } from './console-hook';
import { printing, printLine, timeOfDay } from './console-line';
import { startLogThread, type LogThread } from './log-thread';
import { LogUploader, type UploadResult } from './log-uploader';

declare global {
  /** Of the desktop shell: the native engine's logs as one archive. */
  // eslint-disable-next-line no-var
  var doGzip: (() => Promise<Uint8Array<ArrayBuffer>>) | undefined;
}

/** The logger of session core, stores, media service and application. */
export class EduLogger {
  /** Keeps the console's lines; one for the whole page. */
  static thread?: LogThread;
  static readonly originConsole = console;
  static logUploader?: LogUploader;
  private static unhook?: () => void;

  static get logLevel(): EduLogLevel {
    return printing.level;
  }

  static set logLevel(level: EduLogLevel) {
    printing.level = level;
  }

  /** From now on every console line of the page is kept in the local log database as well. */
  static init(appId: string): void {
    EduLogger.logUploader = new LogUploader(appId, hosts.logMonitoring);
    EduLogger.thread ??= startLogThread();
    if (EduLogger.thread) EduLogger.unhook ??= hookConsole(EduLogger.thread);
  }

  /** The console is the page's own again. What was kept can still be uploaded. */
  static releaseConsole(): void {
    EduLogger.unhook?.();
    EduLogger.unhook = undefined;
  }

  static setLogLevel(level: EduLogLevel): void {
    EduLogger.logLevel = level;
  }

  static get currentTime(): string {
    return timeOfDay();
  }

  /** A record as JSON, for a log line. While none is written it costs nothing. */
  static textOf(record: unknown): string {
    return EduLogger.logLevel === EduLogLevel.None ? '' : JSON.stringify(record);
  }

  static debug(...args: unknown[]): void {
    EduLogger.log('DEBUG', ...args);
  }

  static info(...args: unknown[]): void {
    EduLogger.log('INFO', ...args);
  }

  static warn(...args: unknown[]): void {
    EduLogger.log('WARN', ...args);
  }

  static error(...args: unknown[]): void {
    EduLogger.log('ERROR', ...args);
  }

  static log(level: string, ...args: unknown[]): void {
    printLine(level, ...args);
  }

  /** Sends the native engine's logs if they are wanted, then the kept lines. Gives their ids, joined by "#". */
  static async enableUpload(roomId: string, withNativeLogs: boolean, vendor?: number): Promise<string> {
    const native = withNativeLogs ? [await EduLogger.uploadDesktopLog(roomId, vendor)] : [];
    return [...native, await EduLogger.uploadLog(roomId, vendor)].join('#');
  }

  /** Lines are deleted only when they are stored. */
  static async uploadLog(roomId: string, vendor?: number): Promise<UploadResult> {
    console.log('[LOG] [upload] roomId: ', roomId);
    // The database comes with the classroom; a page that only shows its first screen does without.
    const { readKeptLines } = await import('./kept-lines');
    const { text, forget } = await readKeptLines();
    const now = Date.now();
    const file = new File([text], String(now));
    const result = await EduLogger.uploader.uploadLogFile(roomId, file, vendor);
    if (result === undefined) return undefined;
    await forget();
    EduLogger.info(
      `完成日志上传，文件名: ${file.name}, 上传时间: ${now}, 日志上传，res: ${JSON.stringify(result)}`,
    );
    return result;
  }

  static async uploadDesktopLog(roomId: string, vendor?: number): Promise<UploadResult> {
    if (!globalThis.doGzip) return undefined;
    return EduLogger.uploader.uploadZipLogFile(roomId, await globalThis.doGzip(), vendor);
  }

  private static get uploader(): LogUploader {
    if (!EduLogger.logUploader) throw new GenericError('no log is kept before a classroom is launched');
    return EduLogger.logUploader;
  }
}
