import { transI18n } from '../ui-kit';

export const DurationFormat = {
  /** "01 mins 15 secs", for the clock of the class. */
  Timeboard: 0,
  /** "5 mins", for sentences. */
  Message: 1,
} as const;
export type DurationFormat = (typeof DurationFormat)[keyof typeof DurationFormat];

interface Parts {
  hours: number;
  minutes: number;
  seconds: number;
}

const twoDigits = (value: number) => String(value).padStart(2, '0');

const onTimeboard = ({ hours, minutes, seconds }: Parts) => [
  hours > 0 && `${twoDigits(hours)} ${transI18n('nav.short.hours')}`,
  `${twoDigits(minutes)} ${transI18n('nav.short.minutes')}`,
  `${twoDigits(seconds)} ${transI18n('nav.short.seconds')}`,
];

const inMessage = ({ hours, minutes, seconds }: Parts) => [
  hours > 0 && `${hours} ${transI18n('nav.hours')}`,
  minutes > 0 && `${minutes} ${transI18n(seconds ? 'nav.minutes' : 'nav.short.minutes')}`,
  seconds > 0 && `${seconds} ${transI18n('nav.seconds')}`,
];

export function formatDuration(milliseconds: number, format: DurationFormat): string {
  const all = Math.floor(milliseconds / 1000);
  const parts = { hours: Math.floor(all / 3600), minutes: Math.floor(all / 60) % 60, seconds: all % 60 };
  const texts = format === DurationFormat.Timeboard ? onTimeboard(parts) : inMessage(parts);
  return texts.filter(Boolean).join(' ');
}
