/** The messages by which two people agree on a call. */
export type CallMessageType = 'CallInvite' | 'CallCancel' | 'CallReject' | 'CallAccept';

export interface CallRequest {
  peerId: string;
  callId: string;
  channelId: string;
  type: CallMessageType;
  /** Whatever the two sides want to tell each other. */
  extra?: string;
  /** Accepting takes two messages: the callee's request, and the caller's confirmation (true). */
  isAcceptAck?: boolean;
}

/** What travels in the message. */
export interface CallBody {
  callId: string;
  type?: 'ack' | 'request';
  channel: string;
  extra?: string;
}

export function callBody({ callId, channelId, type, extra, isAcceptAck }: CallRequest): CallBody {
  const hasStep = isAcceptAck !== undefined;
  if (hasStep && type !== 'CallAccept') throw new Error('invalid invitation type');
  const body: CallBody = {
    callId,
    ...(hasStep && { type: isAcceptAck ? 'ack' : 'request' }),
    channel: channelId,
  };
  if (extra !== undefined && (type !== 'CallAccept' || isAcceptAck === false)) body.extra = extra;
  return body;
}
