/*
 * Sends text, raw, media and call messages and settles each promise once the matching
 * acknowledgement comes or the time is up. A request first passes the throttle, is turned into
 * bytes according to its type, is checked for target and size, and takes the next number in its
 * dialogue. Its packet then goes out at most twice, with the same numbers. Calls enter at
 * `sendInvitationMessage`, past the throttle and the checks of `send`. Throttle and dialogue
 * numbers are shared by all messages of one sender.
 */
import {
  catchError,
  defer,
  filter,
  map,
  type Observable,
  take,
  tap,
  throwError,
  timeout,
  TimeoutError,
} from 'rxjs';
import { MessageKind, type Message } from '../../wire/rtm';
import { type CallRequest, callBody } from './call-message';
import { compress, isCompressed, MAX_MESSAGE_BYTES } from './compression';
import { ChannelMessageError, PeerMessageError } from '../foundation/error-codes';
import { RtmInvalidArgumentError, RtmLimitExceededError, RtmTimeoutError } from '../foundation/errors';
import type { Log } from '../foundation/component';
import { isValidId } from '../foundation/ids';
import type { Line } from './line';
import { mediaPayload } from './media-payload';
import type { OutgoingMessage, SendOptions, SendResult } from './messages';
import { SendThrottle } from './send-throttle';

/** How long one attempt waits for its acknowledgement. */
const ACK_MS = 6000;
/** How long a send may take in all, the wait for a lost connection included. */
const SEND_MS = 10_000;

/** Older clients hang up with a text: this word, a channel and a reason, joined by "_". */
const LEGACY_END_CALL = 'OrvanaRTMLegacyEndcallCompatibleMessagePrefix';

/**
 * Peers and channels number the same refusal differently: sending too often is 5 for a peer and 3
 * for a channel.
 */
const CODES = {
  peer: {
    tooOften: PeerMessageError.PEER_MESSAGE_ERR_TOO_OFTEN,
    invalidMessage: PeerMessageError.PEER_MESSAGE_ERR_INVALID_MESSAGE,
    invalidTarget: PeerMessageError.PEER_MESSAGE_ERR_INVALID_USERID,
  },
  channel: {
    tooOften: ChannelMessageError.CHANNEL_MESSAGE_ERR_TOO_OFTEN,
    invalidMessage: ChannelMessageError.CHANNEL_MESSAGE_ERR_INVALID_MESSAGE,
    invalidTarget: ChannelMessageError.CHANNEL_MESSAGE_ERR_FAILURE,
  },
};

export interface SendRequest {
  message: OutgoingMessage;
  /** A user or a channel. */
  target: string;
  toPeer: boolean;
  options: SendOptions;
  /** Time in ms already spent waiting for the connection to come back. */
  waited: number;
}

interface Content {
  kind: MessageKind;
  /**
   * Not yet compressed; the size limit is measured on these bytes.
   */
  payload: Uint8Array;
  description?: string;
}

/** Numbers the packet of one message; a repeated packet differs in `retry` alone. */
type PacketFactory = (retry: number) => Partial<Message>;

interface Acknowledged {
  code: number;
  /**
   * 0 when the first attempt was acknowledged, 1 when it took the second.
   */
  retryTimes: number;
}

/** Sends the messages of one session and waits until the service has taken them. */
export class MessageSender {
  private readonly throttle = new SendThrottle();
  /** Last sequence number for each target; the place in the map is the number of its dialogue. */
  private readonly dialogues = new Map<string, { dialogue: bigint; sequence: bigint }>();

  constructor(
    private readonly line: Line,
    private readonly logger: Log,
    private readonly userId: string,
    private readonly instanceId: bigint,
  ) {}

  async checkAndDispatchMessage(request: SendRequest): Promise<SendResult> {
    const { message, toPeer } = request;
    const codes = toPeer ? CODES.peer : CODES.channel;
    const endCall = toPeer && message.messageType === 'TEXT' ? legacyEndCall(message.text) : null;
    // A malformed end call has thrown before this point and costs nothing. A message refused
    // further down, for its type, target or size, has already used one of the 180 places.
    if (!this.throttle.admit())
      throw new RtmLimitExceededError(
        'Message sent failed, exceeded the 180 message in 3 seconds',
        codes.tooOften,
      );
    if (endCall) {
      this.logger.info('[rtm-API] EndCall message send api is called');
      return this.sendInvitationMessage({ ...endCall, peerId: request.target });
    }
    if (message.messageType === 'TEXT') return this.sendTextMessage(request);
    if (message.messageType === 'RAW') return this.sendRawMessage(request);
    if (message.messageType === 'FILE' || message.messageType === 'IMAGE')
      return this.sendMediaMessage(message.messageType, request);
    throw new RtmInvalidArgumentError('Invalid message type', codes.invalidMessage);
  }

  /** The peer hears of a call; it answers with such a message of its own. */
  async sendInvitationMessage(request: CallRequest): Promise<SendResult> {
    const body = callBody(request);
    this.logger.log('The sent invitation body is', body);
    const content = {
      kind: MessageKind.CALL,
      payload: new TextEncoder().encode(JSON.stringify(body)),
      description: request.type,
    };
    const packet = this.packetFactory(content, request.peerId, true, {});
    const { code, retryTimes } = await this.acknowledged(packet, SEND_MS, 'Send invitation timeout');
    // An acknowledgement with another code settles the promise too, but as not received. A
    // repetition means that nothing came for the first attempt within ACK_MS.
    return { hasPeerReceived: code === 0, hasReSent: retryTimes > 0 };
  }

  private sendTextMessage(request: SendRequest): Promise<SendResult> {
    const payload = new TextEncoder().encode(request.message.text);
    return this.send(request, { kind: MessageKind.TEXT, payload });
  }

  private sendRawMessage(request: SendRequest): Promise<SendResult> {
    const { message, toPeer } = request;
    const { rawMessage: payload } = message;
    // The empty description is also written into the message object of the request, not just into
    // the local variable.
    const description = (message.description ??= '');
    if (!(payload instanceof Uint8Array) || typeof description !== 'string') throw badTarget(toPeer);
    return this.send(request, { kind: MessageKind.RAW, payload, description });
  }

  private async sendMediaMessage(type: 'FILE' | 'IMAGE', request: SendRequest): Promise<SendResult> {
    const { message, toPeer } = request;
    const { description = '' } = message;
    // Reading the thumbnail is asynchronous, and the sequence number is taken after it. A text
    // sent to the same target right after a file may therefore get the earlier number.
    const payload = await mediaPayload(message);
    if (!payload || typeof description !== 'string')
      throw new RtmInvalidArgumentError(
        'Message is not valid',
        (toPeer ? CODES.peer : CODES.channel).invalidMessage,
      );
    return this.send(request, { kind: MessageKind[type], payload, description });
  }

  private async send(request: SendRequest, content: Content): Promise<SendResult> {
    const { target, toPeer, options, waited } = request;
    if (!isValidId(target)) throw badTarget(toPeer);
    // Counts UTF-8 bytes before compression, description included: 10,923 letters of three bytes
    // make 32,769, one more than fits. Without a description the encoder adds zero bytes.
    if (content.payload.length + new TextEncoder().encode(content.description).length > MAX_MESSAGE_BYTES)
      throw new RtmLimitExceededError(
        'The message size is over the 32KB limit',
        (toPeer ? CODES.peer : CODES.channel).invalidMessage,
      );
    const packet = this.packetFactory(content, target, toPeer, options);
    // The wait for the connection comes off the limit: after 5900 ms of waiting, 4100 ms remain.
    const { code } = await this.acknowledged(packet, SEND_MS - waited, 'Send message timeout');
    return { hasPeerReceived: code === 0 };
  }

  private packetFactory(
    content: Content,
    target: string,
    toPeer: boolean,
    options: SendOptions,
  ): PacketFactory {
    const { instanceId, userId } = this;
    // Taken once for each message, outside the returned function, so that a repetition keeps its
    // numbers. The values are copied out here because the next message to this target changes the
    // same map entry.
    const { dialogue, sequence } = this.nextPlace(target, toPeer);
    const compressed = isCompressed(content.payload);
    this.logger.log(
      `A${compressed ? ' compressed' : ''} ${toPeer ? 'peer' : 'channel'}${content.kind === MessageKind.RAW ? ' raw' : ''} message is sending to ${target}: "${instanceId}-${dialogue}#${sequence}"`,
    );
    const packet = {
      ...content,
      payload: compressed ? compress(content.payload) : content.payload,
      compressed,
      dialogue,
      sequence,
      instance: instanceId,
      src: userId,
      dst: target,
      toPeer,
      offline: options.enableOfflineMessaging === true,
      historical: options.enableHistoricalMessaging === true,
    };
    return (retry) => ({ ...packet, retry });
  }

  /**
   * Dialogues are numbered in the order of first use, sequences from 1. Two messages to tom1 get
   * 1#1 and 1#2, a first one to kim2 then gets 2#1. The prefix in the key keeps a user and a
   * channel of the same name apart. Entries must stay in the map: if one were removed, size + 1
   * could give a number already in use.
   */
  private nextPlace(target: string, toPeer: boolean) {
    const key = `${toPeer ? 'peer' : 'channel'} ${target}`;
    const place = this.dialogues.get(key) ?? { dialogue: BigInt(this.dialogues.size + 1), sequence: 0n };
    place.sequence++;
    this.dialogues.set(key, place);
    return place;
  }

  /**
   * `limit` spans both attempts. With 10,000 ms the first may use 6000, which leaves 4000 for the
   * second, less than its own ACK_MS. Once more than 4000 ms went by waiting for the connection,
   * the limit strikes before a repetition can start.
   */
  private acknowledged(packet: PacketFactory, limit: number, warning: string): Promise<Acknowledged> {
    return this.line.wait(
      this.sendMessageToRetry(packet, true).pipe(
        timeout({ first: limit }),
        tap({
          error: (error) => {
            if (error instanceof TimeoutError) this.logger.warn(warning);
          },
        }),
      ),
    );
  }

  private sendMessageToRetry(
    packet: PacketFactory,
    mayRetry: boolean,
    retryTimes = 0,
  ): Observable<Acknowledged> {
    // `defer` builds and sends the packet on subscription, so nothing goes out until the line
    // subscribes.
    return defer(() => {
      this.logger.log(`Attempt to send the message ${mayRetry ? 'with' : 'without'} retrying, ${retryTimes}`);
      const message = packet(retryTimes);
      // Several messages can be waiting at the same time, so an acknowledgement counts only when
      // all three numbers match. `take(1)` below ignores doubles.
      return this.line
        .exchange$('Message', message, 'Ack')
        .pipe(
          filter(
            (ack) =>
              ack.dialogue === message.dialogue &&
              ack.sequence === message.sequence &&
              ack.instance === message.instance,
          ),
        );
    }).pipe(
      take(1),
      map(({ code }) => ({ code, retryTimes })),
      tap(({ code }) => this.logger.log(`The message has been acked, ${code}`)),
      timeout({ first: ACK_MS }),
      catchError((error) => {
        // Only silence leads to a repetition; other errors end the send at once.
        if (!(error instanceof TimeoutError)) return throwError(() => error as unknown);
        this.logger.warn(`Message send timeout, retry times ${retryTimes}`);
        if (!mayRetry) return throwError(() => error);
        // The filter doesn't look at `retry`, so a late acknowledgement of the first packet also
        // fulfils this second attempt.
        return this.sendMessageToRetry(packet, false, retryTimes + 1);
      }),
    );
  }
}

const badTarget = (toPeer: boolean) =>
  new RtmInvalidArgumentError(
    'The send message arguments are not valid',
    (toPeer ? CODES.peer : CODES.channel).invalidTarget,
  );

/**
 * Null means an ordinary text. "<prefix>_math4_busy" gives channel math4 and reason "busy";
 * "<prefix>_math4" throws because the reason is missing, while a trailing "_" gives an empty
 * reason, which is accepted. A text that begins with the word but has no "_" right after it
 * throws, too.
 */
function legacyEndCall(text: string | undefined): Omit<CallRequest, 'peerId'> | null {
  if (!text?.startsWith(LEGACY_END_CALL)) return null;
  const [prefix, channelId, extra] = text.split('_');
  if (prefix !== LEGACY_END_CALL || !isValidId(channelId) || extra === undefined)
    throw new RtmInvalidArgumentError('Message is not valid', CODES.peer.invalidMessage);
  return { type: 'CallCancel', channelId, extra, callId: '0' };
}

/**
 * Names the full 10,000 ms even when part of them went by waiting for the connection.
 */
export const sendTimeout = (sender: string, operation: string, code: number) =>
  new RtmTimeoutError(['%s: %s got no answer within %d ms', sender, operation, SEND_MS], code);
