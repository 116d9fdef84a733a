import { v4 as uuid } from 'uuid';
import { Emitter } from '../../base/emitter';
import type { CallBody, CallMessageType, CallRequest } from '../session/call-message';
import type { CurrentLogin } from '../session/current-login';
import { InvitationApiCallError } from '../foundation/error-codes';
import { RtmInvalidArgumentError, RtmInvalidStateError } from '../foundation/errors';
import { isValidId } from '../foundation/ids';

/** Older clients hang up without naming the call. */
const ANY_CALL = '0';

interface InvitationEvents {
  accepted: [answer: string];
  refused: [answer: string];
  canceled: [];
  /** The other side could not be told. */
  failed: [error: unknown];
}

type Stage = 'new' | 'sent' | 'accepted' | 'ended';

/** One call between two people; `peerId` is the other one. */
abstract class Invitation extends Emitter<InvitationEvents> {
  protected stage: Stage = 'new';

  constructor(
    protected readonly manager: InvitationManager,
    readonly peerId: string,
    readonly callId: string,
    /** The channel in which the two will talk. */
    public channelId = '',
    /** What the caller tells with the call. */
    public content = '',
  ) {
    super();
  }

  /** Takes what the other side says about this call. */
  abstract receive(type: CallMessageType, body: CallBody): void;

  isCall({ callId, channel }: CallBody, peerId: string): boolean {
    if (peerId !== this.peerId) return false;
    return callId === ANY_CALL ? channel === this.channelId : callId === this.callId;
  }

  protected end<K extends keyof InvitationEvents>(event: K, ...args: InvitationEvents[K]): void {
    this.stage = event === 'accepted' ? 'accepted' : 'ended';
    this.manager.forget(this);
    this.emit(event, ...args);
  }

  /** Checks that the call still waits for an answer. */
  protected requireOpen(): void {
    if (this.stage === 'new')
      throw misuse('The call has not started', InvitationApiCallError.INVITATION_API_CALL_ERR_NOT_STARTED);
    if (this.stage === 'accepted')
      throw misuse(
        'The call is accepted already',
        InvitationApiCallError.INVITATION_API_CALL_ERR_ALREADY_ACCEPT,
      );
    if (this.stage === 'ended')
      throw misuse('The call has ended', InvitationApiCallError.INVITATION_API_CALL_ERR_ALREADY_END);
  }

  protected async tell(message: Pick<CallRequest, 'type' | 'extra' | 'isAcceptAck'>): Promise<void> {
    const { peerId, callId, channelId } = this;
    try {
      const { hasPeerReceived } = await this.manager.send({ peerId, callId, channelId, ...message });
      if (!hasPeerReceived) throw new Error('The peer is offline');
    } catch (error) {
      if (this.stage === 'sent') this.end('failed', error);
      throw error;
    }
  }
}

/** A call to somebody. Set `channelId` and `content` before it is sent. */
export class LocalInvitation extends Invitation {
  async send(): Promise<void> {
    if (this.stage !== 'new')
      throw misuse('The call is sent already', InvitationApiCallError.INVITATION_API_CALL_ERR_ALREADY_SENT);
    this.stage = 'sent';
    this.manager.remember(this);
    await this.tell({ type: 'CallInvite', extra: this.content });
  }

  async cancel(): Promise<void> {
    this.requireOpen();
    this.end('canceled');
    await this.tell({ type: 'CallCancel' });
  }

  receive(type: CallMessageType, { extra = '' }: CallBody): void {
    if (type === 'CallReject') this.end('refused', extra);
    if (type !== 'CallAccept') return;
    this.end('accepted', extra);
    // The callee takes the call for accepted when it hears this.
    this.tell({ type: 'CallAccept', isAcceptAck: true }).catch((error: unknown) =>
      this.emit('failed', error),
    );
  }
}

/** A call from somebody. */
export class RemoteInvitation extends Invitation {
  protected override stage: Stage = 'sent';
  private hasAnswered = false;

  /** "accepted" follows when the caller has confirmed it: it may have canceled in the meantime. */
  async accept(answer = ''): Promise<void> {
    this.requireOpen();
    this.hasAnswered = true;
    await this.tell({ type: 'CallAccept', isAcceptAck: false, extra: answer });
  }

  async refuse(answer = ''): Promise<void> {
    this.requireOpen();
    this.end('refused', answer);
    await this.tell({ type: 'CallReject', extra: answer });
  }

  receive(type: CallMessageType): void {
    if (type === 'CallCancel') this.end('canceled');
    // The caller confirms; he can't accept his own call.
    if (type === 'CallAccept' && this.hasAnswered) this.end('accepted', '');
  }
}

/** The calls that wait for an answer. */
export class InvitationManager extends Emitter<{ remoteInvitationInstance: [invitation: RemoteInvitation] }> {
  private readonly open = new Set<Invitation>();

  constructor(private readonly login: CurrentLogin) {
    super();
  }

  createLocalInvitation(calleeId: string): LocalInvitation {
    if (isValidId(calleeId)) return new LocalInvitation(this, calleeId, uuid());
    throw new RtmInvalidArgumentError(
      ['The %s in the arguments is invalid', 'calleeId'],
      InvitationApiCallError.INVITATION_API_CALL_ERR_INVALID_ARGUMENT,
    );
  }

  onCallMessage(type: CallMessageType, body: CallBody, peerId: string): void {
    if (type !== 'CallInvite') {
      for (const invitation of this.open) if (invitation.isCall(body, peerId)) invitation.receive(type, body);
      return;
    }
    const invitation = new RemoteInvitation(this, peerId, body.callId, body.channel, body.extra);
    this.remember(invitation);
    this.emit('remoteInvitationInstance', invitation);
  }

  async send(request: CallRequest) {
    const session = this.login.requireConnected(InvitationApiCallError.INVITATION_API_CALL_ERR_NOT_STARTED);
    return session.sender.sendInvitationMessage(request);
  }

  remember(invitation: Invitation): void {
    this.open.add(invitation);
  }

  forget(invitation: Invitation): void {
    this.open.delete(invitation);
  }

  clear(): void {
    this.open.clear();
  }
}

const misuse = (text: string, code: number) => new RtmInvalidStateError(text, code);
