/*
 * Reads figures of one process from its files under /proc, anew with each call.
 */
import { readFileSync } from 'node:fs';

/** What Linux has counted of a process. */

const TICKS_PER_SECOND = 100;

const field = (pid: number, file: string, name: string): number =>
  Number(new RegExp(`^${name}:\\s*(\\d+)`, 'm').exec(readFileSync(`/proc/${pid}/${file}`, 'utf8'))![1]);

export function cpuSeconds(pid: number): number {
  // The process name stands in parentheses and may hold spaces, so counting starts after it: 11
  // and 12 are then user and system ticks. 250 ticks give 2.5 s.
  const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]!.split(' ');
  return (Number(fields[11]) + Number(fields[12])) / TICKS_PER_SECOND;
}

export const writtenBytes = (pid: number): number => field(pid, 'io', 'wchar');

/** The most that it has ever held. */
export const peakBytes = (pid: number): number => field(pid, 'status', 'VmHWM') * 1024;

export const megabytes = (bytes: number): string => `${(bytes / 1e6).toFixed(bytes < 1e7 ? 1 : 0)} MB`;
