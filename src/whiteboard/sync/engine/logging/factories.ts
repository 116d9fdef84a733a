/*
 * Builds the loggers and committers that rooms and players use, each bound to tags such as team,
 * app and region. Debug logs go to a hub chosen by the options, which prints and may also report.
 * Quality figures have a hub of their own that always reports. Both use the same telemetry
 * address, but different event tables.
 */
import { hosts } from '../../../../wire/settings';
import { ClientLoggerHub } from './client-logger-hub';
import { qualityEvents, tavlaEvents } from './events';
import { DefaultLoggerHub, type LoggerHub, type LogLevel } from './hub';
import { createCommitter, createLogger, type Committer, type Logger } from './logger';

export enum LoggerReportMode {
  BanReport = 'banReport',
  AlwaysReport = 'alwaysReport',
  DependsOnRemote = 'dependsOnRemote',
}

export interface LoggerOptions {
  reportDebugLogMode?: LoggerReportMode;
  reportQualityMode?: LoggerReportMode;
  reportLevelMask?: LogLevel;
  printLevelMask?: LogLevel;
}

/** Kind of this client, for the telemetry service. */
const VID = 2;
const PREFIX = '[Tavla]';
/**
 * Has to be a field name of the schema's common part: the reporter stores the time of the line
 * under it.
 */
const TIMESTAMP_KEY = 'createdAt';

export enum QualityKind {
  Connected = 'connected',
  ConnectFailed = 'connectFailed',
  Sample = 'sample',
}

const createTavlaBasicTags = (teamUUID: string, appUUID: string) => ({ teamUUID, appUUID });

function debugHub(options: LoggerOptions): LoggerHub {
  // Without a mode, lines are reported. Masks left undefined count as info further down, so debug
  // lines are then neither printed nor reported.
  const {
    reportDebugLogMode: mode = LoggerReportMode.AlwaysReport,
    reportLevelMask,
    printLevelMask,
  } = options;
  // This hub has no reporter at all, so nothing can leave the page through it.
  if (mode === LoggerReportMode.BanReport)
    return new DefaultLoggerHub({ prefix: PREFIX, levelMask: printLevelMask });
  // The mode may come from untyped callers, so a value outside the enum fails here, when the
  // factory is made.
  if (mode !== LoggerReportMode.AlwaysReport && mode !== LoggerReportMode.DependsOnRemote)
    throw new Error(`unrecognized LoggerReportMode ${JSON.stringify(mode)}`);
  return new ClientLoggerHub({
    vid: VID,
    reportResourceURL: hosts.whiteboardTelemetry,
    prefix: PREFIX,
    reportLevelMask,
    printLevelMask,
    timestampKey: TIMESTAMP_KEY,
    events: tavlaEvents,
  });
}

/** Debug logs of rooms and players. */
export class TavlaLoggerFactory {
  private readonly hub: LoggerHub;
  private readonly tags: ReturnType<typeof createTavlaBasicTags>;

  constructor(teamUUID: string, appUUID: string, options: LoggerOptions = {}) {
    this.hub = debugHub(options);
    this.tags = createTavlaBasicTags(teamUUID, appUUID);
  }

  createRealtimeLogger(uuid: string, region: string): Logger {
    return createLogger(this.hub, 'Realtime', Object.freeze({ ...this.tags, uuid, region }));
  }

  createPlayerLogger(region: string): Logger {
    return createLogger(this.hub, 'Player', Object.freeze({ ...this.tags, region }));
  }
}

/** How well rooms are connected. */
export class QualityLoggerFactory {
  /**
   * Needs no prefix or masks, because committers use only the hub's commit, which neither prints
   * nor filters.
   */
  private readonly hub = new ClientLoggerHub({
    vid: VID,
    reportResourceURL: hosts.whiteboardTelemetry,
    timestampKey: TIMESTAMP_KEY,
    events: qualityEvents,
  });
  private readonly tags: ReturnType<typeof createTavlaBasicTags>;

  constructor(teamUUID: string, appUUID: string) {
    this.tags = createTavlaBasicTags(teamUUID, appUUID);
  }

  createQualityConnectionCommitter(uuid: string, region: string): Committer {
    return this.committer('QualityConnection', QualityKind.Connected, uuid, region);
  }

  createQualityDisconnectionCommitter(uuid: string, region: string): Committer {
    return this.committer('QualityDisconnection', QualityKind.ConnectFailed, uuid, region);
  }

  createQualitySampleCommitter(uuid: string, region: string): Committer {
    return this.committer('QualitySample', QualityKind.Sample, uuid, region);
  }

  private committer(event: string, kind: QualityKind, uuid: string, region: string): Committer {
    // These are base fields: a figure of the same name given at commit time wins over them.
    return createCommitter(this.hub, event, { ...this.tags, kind, uuid, region });
  }
}
