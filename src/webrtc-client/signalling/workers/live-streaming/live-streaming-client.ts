/*
 * Starts, stops and revives live-streaming tasks at a worker. Starts, stops and transcoding
 * updates take turns through a mutex; the first start asks the owner for a worker and opens the
 * connection, which later ones share. A task enters the map once the worker has accepted it, and
 * the map decides what is republished when a worker is lost. Terminating aborts the cancel token,
 * which also turns away work still queued for its turn.
 */
import { WorkerCode, type WorkerAnswer, type WorkerReport } from '../../../../wire/rtc-workers';
import {
  DEFAULT_RETRY_CONFIG,
  emitAsPromise,
  ErrorCode,
  errorText,
  hasCode,
  logger,
  OrvanaRTCError,
  PromiseMutex,
  SdkEventEmitter,
  type CancelToken,
  type Question,
  type RetryConfig,
} from '../../../foundation';
import type { WorkerAllocation } from '../../access/edge-allocation';
import { INJECT_STATUSES, InjectStatus, LiveStreamingStatusCode as Status, shownReason } from './codes';
import {
  checkUrl,
  completeTranscoding,
  DEFAULT_INJECT_STREAM_CONFIG,
  type InjectStreamConfig,
  type TranscodingConfig,
} from './configuration';
import {
  LiveStreamingConnection,
  LiveStreamingConnectionEvent,
  urlOf,
  type LiveStreamingSpec,
} from './connection';
import { shownUrl } from './shown-url';

/** The client's own stream as it is, the whole channel as one picture, or a stream from outside. */
export type LiveStreamingMode = 'RAW' | 'TRANSCODE' | 'INJECT';

/**
 * Identity matters: a stop compares the object with the one in the map to see whether its task is
 * still the current one.
 */
interface LiveStreamingTask {
  url: string;
  mode: LiveStreamingMode;
  /** As they were when the task was asked for; later ones are for later tasks. */
  injectSettings: { injectConfig: InjectStreamConfig; loopTimes: number };
  /** Only while its stop waits: ends that stop with success. */
  abortTask?: () => void;
}

export const LiveStreamingEvent = { REQUEST_WORKER_MANAGER_LIST: '@live_req_worker_manager' } as const;

interface LiveStreamingEvents {
  [LiveStreamingEvent.REQUEST_WORKER_MANAGER_LIST]: Question<[cancelToken: CancelToken], WorkerAllocation>;
}

const CDN_ERRORS: unknown[] = [
  Status.PUBLISH_STREAM_STATUS_ERROR_PUBLISH_BROKEN,
  Status.PUBLISH_STREAM_STATUS_ERROR_RTMP_CONNECT,
  Status.PUBLISH_STREAM_STATUS_ERROR_RTMP_HANDSHAKE,
  Status.PUBLISH_STREAM_STATUS_ERROR_RTMP_PUBLISH,
];
/**
 * These two make the tasks start again elsewhere, whereas the CDN errors above are only told to
 * the application or fail a start.
 */
const WORKER_LOSSES: unknown[] = [
  Status.LIVE_STREAM_RESPONSE_WORKER_LOST,
  Status.LIVE_STREAM_RESPONSE_WORKER_QUIT,
];

const aborted = () => new OrvanaRTCError(ErrorCode.OPERATION_ABORTED, 'live streaming was terminated');

/** The tasks of one mode, and the connection to the worker that runs them. One request at a time. */
export class LiveStreamingClient extends SdkEventEmitter<LiveStreamingEvents> {
  /** By URL. */
  readonly streamingTasks = new Map<string, LiveStreamingTask>();
  onLiveStreamError?: (url: string, error: OrvanaRTCError) => void;
  onLiveStreamWarning?: (url: string, warning: OrvanaRTCError) => void;
  onInjectStatusChange?: (status: number, uid: number, url: string) => void;
  /**
   * True while a start is under way. Only then are reports on URLs outside the map kept in
   * `statusError`.
   */
  private isStartingStreamingTask = false;
  private readonly taskMutex = new PromiseMutex('live-streaming');
  /**
   * Replaced at every termination, so work must hold on to the signal it began with.
   */
  private cancelToken = new AbortController();
  private transcodingConfig?: TranscodingConfig;
  private injectConfig: InjectStreamConfig = { ...DEFAULT_INJECT_STREAM_CONFIG };
  private injectLoopTimes = 0;
  private lastTaskId = 1;
  /** What the worker reported of a task before it answered its start. */
  private readonly statusError = new Map<string, OrvanaRTCError>();
  private connection?: LiveStreamingConnection;

  constructor(
    private readonly spec: LiveStreamingSpec,
    private readonly wsRetryConfig: Partial<RetryConfig> = DEFAULT_RETRY_CONFIG,
    readonly httpRetryConfig: Partial<RetryConfig> = DEFAULT_RETRY_CONFIG,
  ) {
    super();
  }

  hasUrl(url: string): boolean {
    return this.streamingTasks.has(url);
  }

  /** Holds for later tasks, and for those that run once the worker has taken it. */
  async setTranscodingConfig(config: TranscodingConfig): Promise<void> {
    // Checked before queueing, so a bad config rejects without waiting for a turn.
    const transcodingConfig = completeTranscoding(config);
    await this.inTurn(async () => {
      const clientRequest = { command: 'UpdateTranscoding', transcodingConfig };
      // With no task running, the config is just stored. Otherwise a refusal by the worker throws
      // here and the previous config stays in force.
      if (this.streamingTasks.size) await this.connection?.request('request', { clientRequest });
      this.transcodingConfig = transcodingConfig;
    });
  }

  setInjectStreamConfig(config: Partial<InjectStreamConfig> | undefined, loopTimes: number): void {
    // Builds a new object on top of the earlier settings, so tasks that hold the old one keep
    // their values.
    this.injectConfig = { ...this.injectConfig, ...config };
    this.injectLoopTimes = loopTimes;
  }

  /** With `retryError`, why its worker was lost, the URL is that of a task which is to go on. */
  async startLiveStreamingTask(
    url: string,
    mode: LiveStreamingMode,
    retryError?: OrvanaRTCError,
  ): Promise<void> {
    checkUrl(url);
    // Taken now, not when the turn comes: settings changed while this start is queued don't affect
    // it.
    const injectSettings = { injectConfig: this.injectConfig, loopTimes: this.injectLoopTimes };
    await this.startInTurn({ url, mode, injectSettings }, retryError);
  }

  async stopLiveStreamingTask(url: string): Promise<void> {
    const task = this.streamingTasks.get(url);
    if (!task || !this.connection)
      return new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'can not find streaming task to stop').throw();
    // The executor runs at once, so `abortTask` is in place before the stop is queued. A worker
    // loss can then end the stop, since the task is gone with its worker.
    const lost = new Promise<void>((resolve) => {
      task.abortTask = () => {
        logger.debug(`[${this.spec.clientId}] stop live streaming success(worker exception)`);
        this.streamingTasks.delete(url);
        resolve();
      };
    });
    try {
      // If the loss wins, the queued stop still gets its turn, finds the task gone from the map
      // and sends nothing.
      await Promise.race([lost, this.inTurn(() => this.stop(task))]);
    } finally {
      task.abortTask = undefined;
    }
  }

  async controlInjectStream(
    url: string,
    control: string,
    audioVolume?: number,
    position?: number,
  ): Promise<WorkerAnswer['serverResponse']> {
    // Doesn't queue for a turn: the request goes straight out on the existing connection.
    if (this.streamingTasks.get(url)?.mode !== 'INJECT' || !this.connection)
      throw new OrvanaRTCError(ErrorCode.INVALID_OPERATION, 'can not find inject stream task to control');
    const clientRequest = { command: 'ControlStream', url, control, audioVolume, position };
    return (await this.connection.request('request', { clientRequest })).serverResponse;
  }

  /** Starts every task again, at a new worker. */
  resetAllTask(): void {
    // Tasks being stopped remove themselves from the map here, so the copy taken next leaves them
    // out and they aren't started again.
    for (const { abortTask } of this.streamingTasks.values()) abortTask?.();
    const tasks = [...this.streamingTasks.values()];
    // Must follow the copy, as it clears the map. It also sets a fresh cancel token, without which
    // the starts below would be aborted.
    this.terminate();
    for (const task of tasks)
      this.startInTurn(task).catch((error: unknown) => this.tellError(task.url, error));
  }

  terminate(): void {
    // Abort comes before the replacement: queued work holds the old signal and has to see it
    // aborted.
    this.cancelToken.abort();
    this.cancelToken = new AbortController();
    this.streamingTasks.clear();
    this.isStartingStreamingTask = false;
    this.statusError.clear();
    this.closeConnection();
  }

  private async inTurn(work: (cancelToken: CancelToken) => Promise<void>): Promise<void> {
    // Read before waiting for the lock. Read afterwards, it would be the new token, and work
    // queued before a termination would run after all.
    const { signal } = this.cancelToken;
    const unlock = await this.taskMutex.lock();
    try {
      if (signal.aborted) throw aborted();
      await work(signal);
    } finally {
      unlock();
    }
  }

  private startInTurn(task: LiveStreamingTask, retryError?: OrvanaRTCError): Promise<void> {
    return this.inTurn(async (cancelToken) => {
      // Looked up only once the lock is held, since the map may have changed during the wait. A
      // known URL is a conflict for a new start but required for a republish. If a stop is waiting
      // on that task, the republish ends the stop instead.
      const known = this.streamingTasks.get(task.url);
      if (known && !retryError) throw new OrvanaRTCError(ErrorCode.LIVE_STREAMING_TASK_CONFLICT);
      // It was stopped while it waited for its turn.
      if (retryError && (!known || known.abortTask)) return known?.abortTask?.();
      try {
        // A republish continues with the known object, which keeps its identity and its original
        // inject settings.
        await this.start(known ?? task, cancelToken);
      } catch (error) {
        // A first start that failed would otherwise leave a connection open with no task on it.
        this.closeIfIdle(task.mode);
        // When a republish merely times out, the loss that caused it is the more telling error.
        throw retryError && hasCode(error, ErrorCode.TIMEOUT) ? retryError : error;
      }
    });
  }

  private async start(task: LiveStreamingTask, cancelToken: CancelToken): Promise<void> {
    // Comes first so that a missing transcoding config throws before any worker is asked for.
    const clientRequest = this.startRequest(task);
    this.isStartingStreamingTask = true;
    try {
      const connection = this.connection ?? (await this.connect(cancelToken));
      await connection.request(
        'request',
        { clientRequest },
        this.taskInfo(task, 'PublishStream', !this.hasUrl(task.url)),
      );
      // An accepting answer isn't enough. A termination during the request has already cleared the
      // map, and a bad report may have come before the answer; either way the task must not be
      // entered.
      const error = cancelToken.aborted ? aborted() : this.statusError.get(task.url);
      if (error) throw error;
      this.streamingTasks.set(task.url, task);
    } finally {
      this.isStartingStreamingTask = false;
      this.statusError.clear();
    }
  }

  private startRequest({ url, mode, injectSettings }: LiveStreamingTask): object {
    // Read when the task starts, so a republished task gets the latest accepted transcoding
    // config.
    const { transcodingConfig } = this;
    if (mode === 'INJECT') return { command: 'InjectStream', url, ...injectSettings };
    if (mode === 'RAW') return { command: 'PublishStream', url };
    if (transcodingConfig) return { command: 'PublishStream', url, transcodingConfig };
    throw new OrvanaRTCError(
      ErrorCode.INVALID_OPERATION,
      'call setLiveTranscoding before streaming with transcoding',
    );
  }

  private async stop(task: LiveStreamingTask): Promise<void> {
    const { url, mode } = task;
    try {
      // The URL may have been removed, or taken by another task, while this stop waited.
      if (this.streamingTasks.get(url) === task) await this.requestStop(task);
    } finally {
      // Runs after a failed stop too, as an unknown task is removed from the map before the error
      // is passed on.
      this.closeIfIdle(mode);
    }
  }

  private async requestStop(task: LiveStreamingTask): Promise<void> {
    const { url, mode } = task;
    const clientRequest = { command: mode === 'INJECT' ? 'UninjectStream' : 'UnpublishStream', url };
    try {
      const answer = await this.connection?.request(
        'request',
        { clientRequest },
        this.taskInfo(task, 'UnPublishStream', true),
      );
      logger.debug(`[${this.spec.clientId}] stop live streaming success, code: ${answer?.code}`);
    } catch (error) {
      // What the worker doesn't know could be neither stopped nor started again.
      if ((error as OrvanaRTCError).data?.code === WorkerCode.notFound) this.streamingTasks.delete(url);
      throw error;
    }
    // Reached only on success. After other errors than "not found" the task stays in the map and
    // can be stopped again.
    this.streamingTasks.delete(url);
    if (mode === 'INJECT') this.onInjectStatusChange?.(InjectStatus.stopped, this.spec.uid, url);
  }

  private taskInfo({ url, mode }: LiveStreamingTask, command: string, requestByUser: boolean): object {
    const workerType = mode === 'TRANSCODE' ? 1 : 2;
    // Starts and stops draw from one counter: a start with tid "1" followed by its stop gives "2".
    return { url, command, workerType, requestByUser, tid: String(this.lastTaskId++) };
  }

  private async allocate(cancelToken: CancelToken): Promise<WorkerAllocation> {
    const allocation = await emitAsPromise(this, LiveStreamingEvent.REQUEST_WORKER_MANAGER_LIST, cancelToken);
    // The owner may answer after a termination; without this check a connection would be opened
    // that nobody wants.
    if (cancelToken.aborted) throw aborted();
    return allocation;
  }

  private async connect(cancelToken: CancelToken): Promise<LiveStreamingConnection> {
    if (this.connection)
      throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'live streaming connection has already connected');
    const { workerToken, addressList } = await this.allocate(cancelToken);
    const connection = new LiveStreamingConnection(workerToken, this.spec, this.wsRetryConfig, cancelToken);
    // Stored before it opens: a termination can then close it, and `renew` accepts its request for
    // addresses while the first opening is still being tried.
    this.connection = connection;
    connection.on(LiveStreamingConnectionEvent.WARNING, (warning, url) =>
      this.onLiveStreamWarning?.(url, warning),
    );
    connection.on(LiveStreamingConnectionEvent.PUBLISH_STREAM_STATUS, (report) =>
      this.handlePublishStreamServer(report),
    );
    connection.on(LiveStreamingConnectionEvent.INJECT_STREAM_STATUS, (report) =>
      this.handleInjectStreamServerStatus(report),
    );
    connection.on(
      LiveStreamingConnectionEvent.REQUEST_NEW_ADDRESS,
      (answer, fail) => void this.renew(connection, cancelToken).then(answer, fail),
    );
    // A broken line is handled like a worker's own report of its loss, with code 620.
    connection.on(LiveStreamingConnectionEvent.LOST, () =>
      this.republishAll(Status.LIVE_STREAM_RESPONSE_WORKER_LOST),
    );
    connection.on(LiveStreamingConnectionEvent.FAILED, () => this.resetAllTask());
    // The failed connection is dropped so that the next start makes a new one instead of reusing
    // it.
    await connection.init(addressList).catch((error: unknown) => {
      this.closeConnection();
      throw error;
    });
    return connection;
  }

  private async renew(connection: LiveStreamingConnection, cancelToken: CancelToken): Promise<string[]> {
    // A connection that has been replaced or closed must not use up a new allocation.
    if (this.connection !== connection)
      throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'can not get new live streaming address list');
    const { workerToken, addressList } = await this.allocate(cancelToken);
    // Set before the addresses are returned, so that the token is in place when one of them is
    // opened.
    connection.workerToken = workerToken;
    return addressList;
  }

  private closeIfIdle(mode: LiveStreamingMode): void {
    // In INJECT mode the connection stays open with no task, until the client is terminated or the
    // connection fails.
    if (!this.streamingTasks.size && mode !== 'INJECT') this.closeConnection();
  }

  private closeConnection(): void {
    this.connection?.close();
    this.connection = undefined;
  }

  private handlePublishStreamServer(report: WorkerReport): void {
    const { code, reason } = report;
    const url = urlOf(report);
    // Code 602 for a running task is told to the application at once. For a first start it is
    // stored, and the start throws it once the worker has answered. In other cases it is dropped.
    if (CDN_ERRORS.includes(code)) {
      const error = new OrvanaRTCError(ErrorCode.LIVE_STREAMING_CDN_ERROR, '', { code });
      if (this.hasUrl(url)) this.tellError(url, error);
      else if (this.isStartingStreamingTask) this.statusError.set(url, error);
    } else if (code === Status.LIVE_STREAM_RESPONSE_FAILED_LOAD_IMAGE) {
      const warning = new OrvanaRTCError(
        ErrorCode.LIVE_STREAMING_WARN_FAILED_LOAD_IMAGE,
        shownReason(reason),
      );
      this.onLiveStreamWarning?.(url, warning);
    } else if (WORKER_LOSSES.includes(code) && this.connection) {
      // The connection is told to move on before the tasks are started again.
      this.connection.tryNextAddress();
      this.republishAll(code);
    }
  }

  private republishAll(code: number | undefined): void {
    // A task whose stop is waiting counts as stopped. The others are republished without waiting
    // here, and the mutex puts their requests in sequence.
    for (const task of this.streamingTasks.values()) {
      if (task.abortTask) task.abortTask();
      else void this.republish(task, code);
    }
  }

  private async republish({ url, mode }: LiveStreamingTask, code: number | undefined): Promise<void> {
    const tag = `[${this.spec.clientId}]`;
    logger.warning(`${tag} publish stream status code`, code, 'try to republish', shownUrl(url));
    const loss = new OrvanaRTCError(ErrorCode.LIVE_STREAMING_INTERNAL_SERVER_ERROR, '', { code });
    try {
      // Passing the loss marks this as a republish, without which the known URL would be refused
      // as a conflict. A failure is told only while the task is still in the map, and not when the
      // socket was aborted.
      await this.startLiveStreamingTask(url, mode, loss);
      logger.debug(`${tag} republish live stream success`, shownUrl(url));
    } catch (error) {
      // After one more loss the next try is under way.
      if (this.hasUrl(url) && !hasCode(error, ErrorCode.WS_ABORT)) this.tellError(url, error);
    }
  }

  private handleInjectStreamServerStatus(report: WorkerReport): void {
    const { code, uid } = report;
    const url = urlOf(report);
    // Code 200 gives status 0 and leaves the task alone; 499 gives status 3 and ends it. Unlisted
    // codes are only logged.
    const status = INJECT_STATUSES.get(code);
    if (status === undefined)
      return logger.debug('inject stream server status', { code, uid, url: shownUrl(url) });
    this.onInjectStatusChange?.(status, Number(uid), url);
    if (status === InjectStatus.started) return;
    this.streamingTasks.delete(url);
    // Else the answer to its start, first or repeated, would make it a task again.
    if (this.isStartingStreamingTask)
      this.statusError.set(url, new OrvanaRTCError(ErrorCode.LIVE_STREAMING_CDN_ERROR, '', { code }));
  }

  private tellError(url: string, error: unknown): void {
    logger.error(errorText(error));
    this.onLiveStreamError?.(url, error as OrvanaRTCError);
  }
}
