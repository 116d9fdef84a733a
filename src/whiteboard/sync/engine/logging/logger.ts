/*
 * Makes the front ends that callers log through, over whichever hub they are given. A logger joins
 * its values into one redacted line and hands it over with its current context; a committer merges
 * figures over fixed base fields. Both check the event name when they are made, so a wrong name
 * fails early and not at the first line.
 */
import { redact } from '../../../../base/redact';
import type { LogWriter } from '../../../primitives';
import type { Fields, LoggerHub, LogLevel } from './hub';

export interface Logger extends LogWriter {
  /** Replaced as a whole; none when the logger was made without. */
  context: Fields | undefined;
  /** Another logger, with `fields` laid over this one's context. */
  withContext(fields: Fields): Logger;
}

export interface Committer {
  commit(fields: Fields): void;
}

/**
 * An undefined field would otherwise be reported as the text "undefined".
 */
const cleanUndefined = (fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined));

/**
 * Some engines begin the stack with the error's header and some don't. It is cut from the stack
 * and put in front, so that it appears once.
 */
function textOf(value: unknown): string {
  if (!(value instanceof Error)) return String(value);
  const header = String(value);
  return `${header}\n${(value.stack ?? '').replace(`${header}\n`, '')}`.trimEnd();
}

function assertSupported(hub: LoggerHub, eventName: string): void {
  if (!hub.isSupportedEvents(eventName)) throw new Error(`unsupported event name: ${eventName}`);
}

export function createLogger(hub: LoggerHub, eventName: string, context?: Fields): Logger {
  assertSupported(hub, eventName);
  let current = context && cleanUndefined(context);
  const at =
    (level: LogLevel) =>
    (...values: unknown[]): void => {
      // Redacts the joined text, before the hub can print or report it.
      const message = redact(values.map(textOf).join(' ')) as string;
      hub.log(eventName, level, message, current && Object.freeze(cleanUndefined(current)));
    };
  return Object.freeze({
    debug: at('debug'),
    info: at('info'),
    warn: at('warn'),
    error: at('error'),
    // Copies the context as it is now: later changes to this logger don't reach the new one. A
    // field given as undefined drops that tag.
    withContext: (fields: Fields) => createLogger(hub, eventName, { ...current, ...fields }),
    get context() {
      return current;
    },
    // Works on the frozen logger because it sets the closure's variable, which the next line
    // logged reads.
    set context(next: Fields | undefined) {
      current = next;
    },
  });
}

/** Sends figures; nobody prints them. */
export function createCommitter(hub: LoggerHub, eventName: string, baseFields: Fields): Committer {
  assertSupported(hub, eventName);
  const base = cleanUndefined(baseFields);
  return Object.freeze({ commit: (fields: Fields) => hub.commit(eventName, { ...base, ...fields }) });
}
