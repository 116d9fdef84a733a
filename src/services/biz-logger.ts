import { redact } from '../base/redact';
import { EduLogger } from '../session-core/logging/logger';

const STYLES: Record<string, string> = {
  WARN: 'color: #9C640C;',
  DEBUG: 'color: #99CC66;',
  INFO: 'color: #99CC99; font-weight: bold;',
  ERROR: 'color: #B22222; font-weight: bold;',
};
const OTHER_STYLE = 'color: #64B5F6;';

/** Console lines of stores and screens. */
export class BizLogger {
  static enable = true;

  static setLogLevel(enable: boolean): void {
    BizLogger.enable = enable;
  }

  static get currentTime(): string {
    return EduLogger.currentTime;
  }

  static warn(...args: unknown[]): void {
    BizLogger.log('WARN', args);
  }

  static debug(...args: unknown[]): void {
    BizLogger.log('DEBUG', args);
  }

  static info(...args: unknown[]): void {
    BizLogger.log('INFO', args);
  }

  static error(...args: unknown[]): void {
    BizLogger.log('ERROR', args);
  }

  static log(level: string, args: unknown[]): void {
    if (!BizLogger.enable) return;
    const head = `${BizLogger.currentTime} %c[DEMO] [${level}]: `;
    console.log(head, STYLES[level] ?? OTHER_STYLE, ...args.map(redact));
  }
}
