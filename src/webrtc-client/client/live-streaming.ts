/** The client's operations of live streaming. Loaded with the first of them. */
import { WorkerService } from '../../wire/rtc-workers';
import { ClientEvent, ErrorCode, errorText, OrvanaRTCError } from '../foundation';
import { requestEdgeAllocation } from '../signalling/access/edge-allocation';
import type {
  InjectStreamConfig,
  TranscodingConfig,
} from '../signalling/workers/live-streaming/configuration';
import type { LiveStreamingSpec } from '../signalling/workers/live-streaming/connection';
import {
  LiveStreamingClient,
  LiveStreamingEvent,
  type LiveStreamingMode,
} from '../signalling/workers/live-streaming/live-streaming-client';
import { shownUrl } from '../signalling/workers/live-streaming/shown-url';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { reported } from './reported';

/**
 * Each mode has its own slot on the client and its own worker service, so a raw push, a transcoded
 * push and an injection can run side by side without sharing a streaming client. `as const` keeps
 * the slot names literal, which lets `client[slot]` be typed as a field.
 */
const MODES = {
  RAW: { slot: '_liveRawStreamingClient', service: WorkerService.raw },
  TRANSCODE: { slot: '_liveTranscodeStreamingClient', service: WorkerService.transcode },
  INJECT: { slot: '_injectStreamingClient', service: WorkerService.inject },
} as const;

const refuse = (text: string) => new OrvanaRTCError(ErrorCode.INVALID_OPERATION, text);
const refuseRaw = (text: string) => new OrvanaRTCError(ErrorCode.LIVE_STREAMING_INVALID_RAW_STREAM, text);

/** Read when needed: the transcoding may be set before the join. */
const specOf = (client: OrvanaRTCClient): LiveStreamingSpec => ({
  clientId: client._clientId,
  // The getters follow whatever join the client has at the moment of reading, and fall back to ''
  // or 0 instead of throwing when there is none. Only clientId is read once.
  get appId() {
    return client._joinInfo?.appId ?? '';
  },
  get cname() {
    return client._joinInfo?.cname ?? '';
  },
  get uid() {
    return client._joinInfo?.uid ?? 0;
  },
  get sid() {
    return client._joinInfo?.sid ?? '';
  },
});

/**
 * Faults of a running stream reach the application as events, not as rejections of the call that
 * started it. The report takes the address through shownUrl, while the listener gets the url as it
 * came.
 */
function tellApplication(client: OrvanaRTCClient, streaming: LiveStreamingClient): void {
  streaming.onLiveStreamError = (url, error) => {
    reported(client, 'ON_LIVE_STREAM_ERROR', [shownUrl(url), errorText(error)], () => {});
    client.emit(ClientEvent.LIVE_STREAMING_ERROR, url, error);
  };
  streaming.onLiveStreamWarning = (url, warning) => {
    reported(client, 'ON_LIVE_STREAM_WARNING', [shownUrl(url), errorText(warning)], () => {});
    client.emit(ClientEvent.LIVE_STREAMING_WARNING, url, warning);
  };
  streaming.onInjectStatusChange = (...change) => client.emit(ClientEvent.INJECT_STATUS_CHANGE, ...change);
}

/** The one of this mode; it lives until the client resets. */
function createLiveStreamingClient(client: OrvanaRTCClient, mode: LiveStreamingMode): LiveStreamingClient {
  const { slot, service } = MODES[mode];
  // Handing back the existing one also keeps the listeners and the undo entry below from being
  // added twice for one slot.
  if (client[slot]) return client[slot];
  const { websocketRetryConfig, httpRetryConfig } = client._config;
  const streaming = new LiveStreamingClient(specOf(client), websocketRetryConfig, httpRetryConfig);
  // The streaming client asks for its workers through this event and gets the result by callback.
  // The join is checked at each request and not at creation, because setLiveTranscoding may have
  // built the client before there was a join.
  streaming.on(LiveStreamingEvent.REQUEST_WORKER_MANAGER_LIST, (cancelToken, answer, fail) => {
    if (!client._joinInfo) return fail(refuse('can not start live streaming, no joininfo'));
    requestEdgeAllocation(service, client._joinInfo, cancelToken, streaming.httpRetryConfig).then(
      answer,
      fail,
    );
  });
  tellApplication(client, streaming);
  // Emptying the slot matters as much as the ending: the next operation then builds a new
  // streaming client instead of finding a terminated one.
  client._undoOnReset.push(() => {
    streaming.terminate();
    streaming.removeAllListeners();
    streaming.onLiveStreamError = undefined;
    client[slot] = undefined;
  });
  return (client[slot] = streaming);
}

/**
 * Injections are left out: an address being injected neither blocks a push to it nor is ended by
 * stopLiveStreaming.
 */
const pushersOf = (client: OrvanaRTCClient, url: string): LiveStreamingClient[] =>
  [client._liveRawStreamingClient, client._liveTranscodeStreamingClient].filter(
    (streaming): streaming is LiveStreamingClient => !!streaming?.hasUrl(url),
  );

export const startLiveStreaming = (
  client: OrvanaRTCClient,
  url: string,
  transcoding?: boolean,
): Promise<void> =>
  reported(client, 'START_LIVE_STREAMING', [shownUrl(url), transcoding], async () => {
    // A raw push needs the user's own published stream, in h264. With transcoding neither
    // condition applies; leaving the argument out means raw.
    if (!transcoding && client._config.codec !== 'h264')
      throw refuseRaw('raw streaming is only support h264');
    if (!transcoding && !client._highStream) throw refuseRaw('can not find stream to raw streaming');
    // Both pushers are asked, whatever the mode. If an address is already pushed raw, starting it
    // with `transcoding` finds the raw client and is refused.
    if (pushersOf(client, url).length) throw new OrvanaRTCError(ErrorCode.LIVE_STREAMING_TASK_CONFLICT);
    const mode = transcoding ? 'TRANSCODE' : 'RAW';
    await createLiveStreamingClient(client, mode).startLiveStreamingTask(url, mode);
  });

/**
 * Builds the TRANSCODE client if there is none, so a configuration may come before the first push.
 * A later start with transcoding finds the same client in the slot, unless a reset came between.
 */
export const setLiveTranscoding = (client: OrvanaRTCClient, config: TranscodingConfig): Promise<void> =>
  reported(client, 'SET_LIVE_TRANSCODING', [config], () =>
    createLiveStreamingClient(client, 'TRANSCODE').setTranscodingConfig(config),
  );

export const stopLiveStreaming = (client: OrvanaRTCClient, url: string): Promise<void> =>
  reported(client, 'STOP_LIVE_STREAMING', [shownUrl(url)], async () => {
    const pushers = pushersOf(client, url);
    if (!pushers.length)
      throw new OrvanaRTCError(ErrorCode.INVALID_PARAMS, 'can not find live streaming url to stop');
    // The first failure rejects the whole call, but the stops already begun run on.
    await Promise.all(pushers.map((streaming) => streaming.stopLiveStreamingTask(url)));
  });

export const addInjectStreamUrl = (
  client: OrvanaRTCClient,
  url: string,
  config?: Partial<InjectStreamConfig>,
): Promise<void> =>
  reported(client, 'ADD_INJECT_STREAM_URL', [shownUrl(url), config], async () => {
    if (!client._joinInfo) throw refuse('can not addInjectStreamUrl, no joininfo');
    const streaming = createLiveStreamingClient(client, 'INJECT');
    streaming.setInjectStreamConfig(config, 0);
    await streaming.startLiveStreamingTask(url, 'INJECT');
  });

export const removeInjectStreamUrl = (client: OrvanaRTCClient): Promise<void> =>
  reported(client, 'REMOVE_INJECT_STREAM_URL', [], async () => {
    const streaming = createLiveStreamingClient(client, 'INJECT');
    // The first match in the order of streamingTasks: with two injections running, one call ends
    // one of them and the other needs a second call.
    const task = [...streaming.streamingTasks.values()].find(({ mode }) => mode === 'INJECT');
    if (!client._joinInfo || !task) throw refuse('can remove addInjectStreamUrl, no joininfo or inject task');
    await streaming.stopLiveStreamingTask(task.url);
  });
