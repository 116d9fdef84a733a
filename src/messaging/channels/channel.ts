/*
 * Joins, leaves and writes to one named channel through the session of the current login, and
 * passes on the session's events as the channel's own. Whether the channel is joined is not stored
 * here: it is when the session's `joinedChannels` holds this very object under the name. `join`
 * sets up the listeners before its request and takes them down if it fails; `leave` takes them
 * down at once. Failures reach the caller as an RtmError with a code of the operation concerned.
 */
import { TimeoutError } from 'rxjs';
import { RtmLimit } from '../../wire/rtm';
import type { ChannelAttributes } from '../session/channel-attributes';
import type { CurrentLogin } from '../session/current-login';
import { RtmComponent } from '../foundation/component';
import { ChannelMessageError, JoinChannelError, LeaveChannelError } from '../foundation/error-codes';
import {
  RtmError,
  RtmFailureError,
  RtmInvalidArgumentError,
  RtmInvalidStateError,
  RtmLimitExceededError,
  RtmTimeoutError,
  RtmUnexpectedError,
} from '../foundation/errors';
import { isValidId } from '../foundation/ids';
import type { Logger } from '../foundation/logger';
import { validateRtmMessage } from '../session/message-check';
import { sendTimeout } from '../session/message-sender';
import type { MessageProperties, OutgoingMessage, RtmMessage, SendOptions } from '../session/messages';
import type { Session, SessionEvents } from '../session/session';

const MESSAGE_EVENTS = ['channelTextMessage', 'channelRawMessage', 'channelMediaMessage'] as const;

/** The session's events that begin with the name of a channel. */
type ChannelEvent =
  | (typeof MESSAGE_EVENTS)[number]
  | 'memberNotice'
  | 'memberCount'
  | 'channelAttributesUpdated';

export interface RtmChannelEvents {
  ChannelMessage: [message: RtmMessage, memberId: string, properties: MessageProperties];
  MemberJoined: [memberId: string];
  MemberLeft: [memberId: string];
  MemberCountUpdated: [memberCount: number];
  /** All that the channel has now; only for changes whose maker asked for a notice. */
  AttributesUpdated: [attributes: ChannelAttributes];
}

/** One channel, joined or not. Of several objects with one name, only one can be joined at a time. */
export class RtmChannel extends RtmComponent<RtmChannelEvents> {
  memberCount = 0;
  /**
   * Set once a join has succeeded; until then the function that ends listening lives only inside
   * `join`.
   */
  private stopListening?: () => void;

  constructor(
    readonly channelId: string,
    private readonly login: CurrentLogin,
    logger: Logger,
  ) {
    super(logger, `RtmChannel ${channelId}`);
  }

  async join(): Promise<void> {
    const { channelId } = this;
    if (!isValidId(channelId))
      throw new RtmInvalidArgumentError(
        ['The %s in the arguments is invalid', 'channelId'],
        JoinChannelError.JOIN_CHANNEL_ERR_INVALID_ARGUMENT,
      );
    const session = this.getSession(JoinChannelError.JOIN_CHANNEL_ERR_USER_NOT_LOGGED_IN);
    // Has to come before `listen`: a refused second join must neither add another set of listeners
    // nor touch those of the first.
    this.refuseSecondJoin(session);
    this.log(`Joining the channel ${channelId}`);
    // Before the request: the first message may follow the answer at its heels.
    const stopListening = this.listen(session);
    try {
      // Inside the try, so that a refusal also takes down the new listeners and is logged like a
      // failed request.
      this.refuseCrowding(session);
      this.report('ChnJoin', 0);
      await session.requestChannelJoin(this);
    } catch (error) {
      stopListening();
      this.logError(error);
      throw this.joinFailure(error);
    }
    this.stopListening = stopListening;
    this.report('ChnJoinRes', 0, { serverErrCode: 0 });
    this.info(`The channel ${channelId} joined successfully`);
  }

  /** Doesn't wait for the service: the channel can be joined again at once. */
  async leave(): Promise<void> {
    const session = this.getSession(LeaveChannelError.LEAVE_CHANNEL_ERR_USER_NOT_LOGGED_IN);
    this.requireJoined(session, LeaveChannelError.LEAVE_CHANNEL_ERR_NOT_IN_CHANNEL);
    // From here on the object emits nothing more for this session, whatever still arrives for the
    // channel.
    this.stopListening?.();
    this.memberCount = 0;
    try {
      // Not awaited, so the catch below sees only what is thrown during the call itself.
      session.requestChannelLeave(this);
    } catch (originalError) {
      const code = LeaveChannelError.LEAVE_CHANNEL_ERR_FAILURE;
      this.logError(originalError);
      this.report('ChnLeave', code);
      throw new RtmUnexpectedError('The channel leave failure', { code, originalError });
    }
    this.report('ChnLeave', 0);
  }

  async sendMessage(
    message: OutgoingMessage,
    options: Pick<SendOptions, 'enableHistoricalMessaging'> = {},
  ): Promise<void> {
    // Comes first, so a malformed message gets its own code even when nobody is logged in.
    validateRtmMessage(message, ChannelMessageError.CHANNEL_MESSAGE_ERR_INVALID_MESSAGE);
    const session = this.getSession(ChannelMessageError.CHANNEL_MESSAGE_ERR_USER_NOT_LOGGED_IN);
    this.requireJoined(session, ChannelMessageError.CHANNEL_MESSAGE_ERR_NOT_IN_CHANNEL);
    // Read once and kept, because the state will have changed after the wait. The catch needs to
    // know how it was at the start.
    const isWaiting = this.login.connectionState === 'RECONNECTING';
    if (!isWaiting && this.login.connectionState !== 'CONNECTED')
      throw notLoggedIn(ChannelMessageError.CHANNEL_MESSAGE_ERR_USER_NOT_LOGGED_IN);
    const { enableHistoricalMessaging } = options;
    try {
      // The arguments are worked out before the call, so while reconnecting nothing is dispatched
      // until `afterReconnection` has resolved. If that rejects, the same catch handles it. Of the
      // options only the historical one is passed on.
      await session.sender.checkAndDispatchMessage({
        message,
        target: this.channelId,
        toPeer: false,
        options: { enableHistoricalMessaging },
        waited: isWaiting ? await this.login.afterReconnection(session) : 0,
      });
    } catch (error) {
      throw this.sendFailure(error, isWaiting);
    }
  }

  onMemberCountUpdated(count: number): void {
    this.memberCount = count;
    this.emit('MemberCountUpdated', count);
  }

  /**
   * The map goes by name, so an entry that isn't this object belongs to another RtmChannel with
   * the same ID.
   */
  hasOtherChannelJoined(): boolean {
    const joined = this.login.session?.joinedChannels.get(this.channelId);
    return joined !== undefined && joined !== this;
  }

  /** Gives the function that ends it. */
  private listen(session: Session): () => void {
    const undo: (() => void)[] = [];
    // Wraps each handler in a listener and keeps the way to remove it: `off` needs the same
    // function that `on` was given.
    const on = <K extends ChannelEvent>(event: K, handler: (...args: SessionEvents[K]) => void) => {
      const listener = (...args: SessionEvents[K]) => {
        // The session emits for all its channels, so the name has to match. The test for being
        // joined also keeps this object silent before its join is through, and when another object
        // of the same name is the joined one.
        if (args[0] === this.channelId && this.isJoined(session)) handler(...args);
      };
      session.on(event, listener);
      undo.push(() => session.off(event, listener));
    };
    // The three kinds of message become one event; the channel's name is dropped, and the
    // remaining arguments are passed on as they come.
    for (const event of MESSAGE_EVENTS)
      on(event, (_id, ...message) => this.emit('ChannelMessage', ...message));
    on('memberNotice', (_id, memberId, hasJoined) =>
      this.emit(hasJoined ? 'MemberJoined' : 'MemberLeft', memberId),
    );
    on('memberCount', (_id, count) => this.onMemberCountUpdated(count));
    on('channelAttributesUpdated', (_id, attributes) => this.emit('AttributesUpdated', attributes));
    return () => undo.forEach((step) => step());
  }

  private isJoined({ joinedChannels }: Session): boolean {
    return joinedChannels.get(this.channelId) === this;
  }

  private getSession(code: number): Session {
    // A session alone doesn't mean that the line is up, which is why `sendMessage` looks at the
    // connection state too.
    if (!this.login.session) throw notLoggedIn(code);
    return this.login.session;
  }

  private requireJoined(session: Session, code: number): void {
    if (this.isJoined(session)) return;
    throw new RtmInvalidStateError('The channel does not join. Cannot do the operation', code);
  }

  private refuseSecondJoin(session: Session): void {
    if (!this.isJoined(session)) return;
    const code = JoinChannelError.JOIN_CHANNEL_ERR_ALREADY_JOINED;
    this.report('ChnJoin', code);
    throw new RtmInvalidStateError('The channel has joined. Cannot rejoin', code);
  }

  private refuseCrowding({ joinedChannels }: Session): void {
    // Reports the refusal and returns the error, so that the `throw` stays where the condition is.
    const refuse = (error: RtmError) => {
      this.report('ChnJoin', error.code!);
      return error;
    };
    // Comes before the limit: with the limit reached, a name that is taken still gives the code
    // for the same ID.
    if (this.hasOtherChannelJoined())
      throw refuse(
        new RtmInvalidStateError(
          'A channel of the same channel ID has already joined. Cannot rejoin',
          JoinChannelError.JOIN_CHANNEL_ERR_ALREADY_JOINED_CHANNEL_OF_SAME_ID,
        ),
      );
    // This channel is not in the map yet, so the comparison includes equality: with a limit of 20,
    // the twentieth join finds 19 entries and passes, the next finds 20 and is refused.
    if (joinedChannels.size >= RtmLimit.joinedChannels)
      throw refuse(
        new RtmLimitExceededError(
          `The joined channels has exceeded the limit of ${RtmLimit.joinedChannels}`,
          JoinChannelError.JOIN_CHANNEL_ERR_EXCEED_LIMIT,
        ),
      );
  }

  private joinFailure(error: unknown): RtmError {
    // Errors that already have a type and code, such as those of `refuseCrowding`, go through
    // unchanged.
    if (error instanceof RtmError) return error;
    const { channelId } = this;
    if (error instanceof TimeoutError) {
      const code = JoinChannelError.JOIN_CHANNEL_TIMEOUT;
      this.report('ChnJoinRes', code, { serverErrCode: 0 });
      return new RtmTimeoutError(['Join channel %s timed out', channelId], code);
    }
    return new RtmUnexpectedError(['The channel %s join failure', channelId], {
      code: JoinChannelError.JOIN_CHANNEL_ERR_FAILURE,
      originalError: error,
    });
  }

  /**
   * A time-out is told apart first, then errors that are typed already. Whether the message had
   * waited for a reconnection decides two things: a typed error is logged only if it had not, and
   * an unknown one becomes an RtmFailureError if it had, an RtmUnexpectedError otherwise.
   */
  private sendFailure(error: unknown, hasWaited: boolean): RtmError {
    if (error instanceof TimeoutError)
      return sendTimeout(this.name, 'sendMessage', ChannelMessageError.CHANNEL_MESSAGE_ERR_TIMEOUT);
    if (error instanceof RtmError) {
      if (!hasWaited) this.logError(error);
      return error;
    }
    const details = { code: ChannelMessageError.CHANNEL_MESSAGE_ERR_FAILURE, originalError: error };
    return hasWaited
      ? new RtmFailureError('Channel message send failure', details)
      : new RtmUnexpectedError('The channel message send failure', details);
  }

  /**
   * `more` is spread last, so a field in it would win over the two set here.
   */
  private report(name: string, errCode: number, more: object = {}): void {
    this.login.report(name, { cname: this.channelId, errCode, ...more });
  }
}

const notLoggedIn = (code: number) =>
  new RtmInvalidStateError('The client is not logged in. Cannot do the operation', code);
