/*
 * Sends a log line down two paths: to the console printer, which checks its own mask, and to the
 * telemetry reporter if the level passes the report mask. Committed figures take only the second
 * path and skip both masks.
 */
import { TallyoEncoder } from './encoder';
import type { ReportEvents } from './events';
import { DefaultLoggerHub, passes, type Fields, type LoggerHub, type LogLevel } from './hub';
import { ClientLoggerReporter } from './reporter';

export interface ClientLoggerHubOptions {
  events: ReportEvents;
  vid: number;
  reportResourceURL: string;
  timestampKey?: string;
  prefix?: string;
  printLevelMask?: LogLevel;
  reportLevelMask?: LogLevel;
}

/** Prints and reports. Neither ever fails or waits for whoever logs. */
export class ClientLoggerHub implements LoggerHub {
  private readonly reporter: ClientLoggerReporter;
  private readonly printer: DefaultLoggerHub;

  constructor(private readonly options: ClientLoggerHubOptions) {
    const { events, vid, reportResourceURL, timestampKey, prefix, printLevelMask } = options;
    this.reporter = new ClientLoggerReporter(new TallyoEncoder(events, vid), reportResourceURL, timestampKey);
    this.printer = new DefaultLoggerHub({ prefix, levelMask: printLevelMask });
  }

  log(event: string, level: LogLevel, message: string, context?: Fields): void {
    this.printer.log(event, level, message);
    // Level and message are spread last, so a context field of the same name cannot replace them.
    // Without a report mask, debug lines are not reported, since passes falls back to info.
    if (passes(level, this.options.reportLevelMask)) this.report(event, { ...context, level, message });
  }

  commit(event: string, fields: Fields): void {
    this.report(event, { ...fields });
  }

  isSupportedEvents(name: string): boolean {
    return Object.hasOwn(this.options.events, name);
  }

  private report(event: string, logObject: Fields): void {
    // The reporter's method is async, so even an encoder error comes back as a rejection and ends
    // here as a warning.
    this.reporter
      .report({ timestamp: Date.now(), logObject }, event)
      .catch((error: unknown) => console.warn(error));
  }
}
