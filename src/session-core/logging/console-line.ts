import { redact } from '../../base/redact';
import { EduLogLevel } from '../enums';

/** The lines of `EduLogger`. They stand apart from it because its uploader writes some too. */

const STYLES: Record<string, string> = {
  DEBUG: 'color: #99CC66;',
  INFO: 'color: #99CC99; font-weight: bold;',
  WARN: 'color: #9C640C;',
  ERROR: 'color: #B22222; font-weight: bold;',
};
const OTHER_STYLE = 'color: #64B5F6;';

export const printing: { level: EduLogLevel } = { level: EduLogLevel.Debug };

const twoDigits = (n: number): string => String(n).padStart(2, '0');

/** The milliseconds have no leading zeros. */
export function timeOfDay(): string {
  const now = new Date();
  const clock = [now.getHours(), now.getMinutes(), now.getSeconds()].map(twoDigits);
  return [...clock, now.getMilliseconds()].join(':');
}

export function printLine(level: string, ...args: unknown[]): void {
  if (printing.level === EduLogLevel.None) return;
  const head = `${timeOfDay()} %cOrvanaEdu-SDK [${level}]: `;
  console.log(head, STYLES[level] ?? OTHER_STYLE, ...args.map(redact));
}
