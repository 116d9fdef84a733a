import { ServerErrorCode, type SignalRequestType } from '../../../wire/rtc';
import {
  emitAsPromise,
  ErrorCode,
  errorText,
  hasCode,
  logger,
  OrvanaRTCError,
  type StatsUploadKind,
  type Uid,
} from '../../foundation';
import type {
  AnswerMessage,
  LocalTrackPublisher,
  OfferMessage,
  P2PConnection,
  RemoteTrackSubscriber,
} from '../../transport';
import {
  publishMessage,
  renegotiationMessage,
  subscribeMessage,
  type ClientTraits,
} from './gateway-messages';
import type { GatewaySignal } from './gateway-signal';

interface Carrier {
  readonly clientId: string;
  readonly spec: ClientTraits;
  readonly signal: GatewaySignal;
  readonly state: string;
}

/** How a kind of connection talks to the gateway. */
interface Dialect {
  /** Begins the connection's stream at the gateway, and ends it. */
  open: SignalRequestType;
  close: SignalRequestType;
  openMessage: (offer: OfferMessage) => object;
  closeMessage: object;
  /** The refusal after which a second try helps, once the gateway has forgotten the first. */
  staleCode: ServerErrorCode;
  needClose: 'need-unpub' | 'need-unsub';
  /** Says whose the uploaded statistics are. */
  uploadTag: object;
  texts: { retry: string; close: string };
}

type Answer<T> = (value: T) => void;

const parseAnswer = ({ sdp }: { sdp: string }): AnswerMessage => JSON.parse(sdp) as AnswerMessage;

/** The socket went before the answer came: a reconnection follows. */
const isAborted = (error: unknown): boolean => hasCode(error, ErrorCode.WS_ABORT);

/** Speaks to the gateway for the media connections, which ask through their events. */
export class Negotiation {
  /** Users whose stream the gateway has taken up, so that it has to be told of the end. */
  private readonly needToSendUnpubUnsub = new Set<Uid>();
  /** Id of each stream's newest connection: the gateway has replaced the older ones by it. */
  private readonly newest = new Map<string, number>();
  /** Their wanted kinds have changed while the gateway couldn't be told. */
  private readonly untold = new Set<RemoteTrackSubscriber>();

  constructor(private readonly carrier: Carrier) {}

  /** All streams will be negotiated anew. */
  forgetStreams(): void {
    this.needToSendUnpubUnsub.clear();
    this.untold.clear();
  }

  forgetAll(): void {
    this.forgetStreams();
    this.newest.clear();
  }

  servePublisher(connection: LocalTrackPublisher, streamType: 'high' | 'low'): void {
    const { spec, signal } = this.carrier;
    this.serve(connection, {
      open: 'PUBLISH',
      close: 'UNPUBLISH',
      openMessage: (offer) => publishMessage(connection, streamType, offer, spec),
      closeMessage: { stream_id: connection.getUserId(), stream_type: streamType },
      staleCode: ServerErrorCode.ERR_PUBLISH_REQUEST_INVALID,
      needClose: 'need-unpub',
      uploadTag: { stream_type: streamType },
      texts: { retry: 'receiver publish error code, retry', close: 'unpublish warning: ' },
    });
    connection.on('need-renegotiate', (sdp, answer, fail) => {
      const request = renegotiationMessage(connection, streamType, sdp);
      signal
        .request<{ sdp: string }>('PUBLISH', request)
        .then(parseAnswer)
        .then(answer, (error) => {
          if (!isAborted(error)) fail(error);
        });
    });
  }

  serveSubscriber(connection: RemoteTrackSubscriber): void {
    const uid = connection.getUserId();
    this.serve(connection, {
      open: 'SUBSCRIBE',
      close: 'UNSUBSCRIBE',
      openMessage: (offer) => subscribeMessage(connection, offer, this.carrier.spec),
      closeMessage: { stream_id: uid },
      staleCode: ServerErrorCode.ERR_SUBSCRIBE_REQUEST_INVALID,
      needClose: 'need-unsub',
      uploadTag: { stream_id: uid },
      texts: { retry: 'receiver subscribe error code, retry', close: 'unsubscribe warning' },
    });
  }

  /** Tells which kinds of a user are wanted now; a gateway that is away hears of it when it is back. */
  async tellKinds(connection: RemoteTrackSubscriber): Promise<void> {
    const { signal, clientId, state } = this.carrier;
    if (state === 'RECONNECTING') return void this.untold.add(connection);
    const { audio, video } = connection.subscribeOptions;
    logger.debug(`[${clientId}] send subscribe change, audio: ${audio}, video: ${video}`);
    try {
      await signal.request('SUBSCRIBE_CHANGE', { stream_id: connection.getUserId(), audio, video });
    } catch (error) {
      if (!isAborted(error)) throw error;
      this.untold.add(connection);
    }
  }

  /** The gateway has kept the client's seat, and what it knew. */
  catchUp(): void {
    for (const connection of this.untold) {
      this.untold.delete(connection);
      if (connection.connectionState !== 'connected') continue;
      this.tellKinds(connection).catch((error) =>
        logger.warning(`[${this.carrier.clientId}] subscribe change error`, errorText(error)),
      );
    }
  }

  private serve(connection: P2PConnection, dialect: Dialect): void {
    const { signal } = this.carrier;
    this.newest.set(keyOf(dialect), connection.ID);
    connection.on('need-answer', (offer, answer, fail) => {
      this.open(connection, dialect, offer).then(answer, (error) => {
        // The reconnection that follows negotiates again.
        if (!isAborted(error)) fail(error);
      });
    });
    connection.on(dialect.needClose, (answer) => void this.close(connection, dialect).then(answer));
    connection.on('need-upload', (kind: StatsUploadKind, stats) =>
      signal.upload(kind, { ...dialect.uploadTag, stats }),
    );
    connection.on('need-signal-rtt', (answer: Answer<number>) => answer(signal.rtt));
  }

  private async open(
    connection: P2PConnection,
    dialect: Dialect,
    offer: OfferMessage,
  ): Promise<AnswerMessage> {
    const { signal, clientId } = this.carrier;
    try {
      const answer = await signal.request<{ sdp: string }>(dialect.open, dialect.openMessage(offer));
      this.needToSendUnpubUnsub.add(connection.getUserId());
      this.endIfAbandoned(connection, dialect);
      return parseAnswer(answer);
    } catch (error) {
      const isStale = error instanceof OrvanaRTCError && error.data?.code === dialect.staleCode;
      if (!offer.retry || !isStale) throw error;
      logger.warning(`[${clientId}] ${dialect.texts.retry}`, errorText(error));
      await emitAsPromise(connection, dialect.needClose);
      return this.open(connection, dialect, { ...offer, retry: false });
    }
  }

  /** A connection that closed before its answer came didn't know that there was something to end. */
  private endIfAbandoned(connection: P2PConnection, dialect: Dialect): void {
    if (connection.connectionState !== 'disconnected') return;
    if (this.newest.get(keyOf(dialect)) === connection.ID) void this.close(connection, dialect);
  }

  /** True: the gateway doesn't know of the end, so the next negotiation has to wait for it. */
  private async close(connection: P2PConnection, dialect: Dialect): Promise<boolean> {
    const { signal, clientId, state } = this.carrier;
    if (state === 'RECONNECTING') return true;
    if (!this.needToSendUnpubUnsub.has(connection.getUserId())) return false;
    try {
      await signal.request(dialect.close, dialect.closeMessage);
      return false;
    } catch (error) {
      logger.warning(`[${clientId}] ${dialect.texts.close}`, errorText(error));
      // A gateway that refuses has nothing to end, and no reconnection would follow to wait for.
      return isAborted(error);
    }
  }
}

const keyOf = ({ close, closeMessage }: Dialect): string => close + JSON.stringify(closeMessage);
