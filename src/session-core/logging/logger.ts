import { redact } from '../../base/redact';
import { EduLogLevel } from '../enums';
import { hookConsole } from './console-hook';
import { startLogThread, type LogThread } from './log-thread';

const STYLES: Record<string, string> = {
  DEBUG: 'color: #99CC66;',
  INFO: 'color: #99CC99; font-weight: bold;',
  WARN: 'color: #9C640C;',
  ERROR: 'color: #B22222; font-weight: bold;',
};
const OTHER_STYLE = 'color: #64B5F6;';

const twoDigits = (n: number): string => String(n).padStart(2, '0');

/** The logger of session core, stores, media service and application. */
export class EduLogger {
  static logLevel: EduLogLevel = EduLogLevel.Debug;
  /** Keeps the console's lines; one for the whole page. */
  static thread?: LogThread;

  /** From now on every console line of the page is kept in the local log database as well. */
  static init(): void {
    if (EduLogger.thread) return;
    EduLogger.thread = startLogThread();
    if (EduLogger.thread) hookConsole(EduLogger.thread);
  }

  static setLogLevel(level: EduLogLevel): void {
    EduLogger.logLevel = level;
  }

  /** Time of day; the milliseconds have no leading zeros. */
  static get currentTime(): string {
    const now = new Date();
    const clock = [now.getHours(), now.getMinutes(), now.getSeconds()].map(twoDigits);
    return [...clock, now.getMilliseconds()].join(':');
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
    if (EduLogger.logLevel === EduLogLevel.None) return;
    const head = `${EduLogger.currentTime} %cOrvanaEdu-SDK [${level}]: `;
    console.log(head, STYLES[level] ?? OTHER_STYLE, ...args.map(redact));
  }
}
