/*
 * Keeps the list of followed peers with their last known states, and answers queries about any
 * peer. States come in two ways: `request` asks the service and tells only online or offline,
 * while pushed notices also know unreachable. Both end in `onChange`, which gets just the peers
 * concerned, not the whole list. After a new login or connection `restore` must run, since it
 * subscribes the kept list again.
 */
import { RtmLimit, type UserInfo, UserState } from '../../wire/rtm';
import type { CurrentLogin } from '../session/current-login';
import type { Log } from '../foundation/component';
import { PeerSubscriptionStatusError, QueryPeersOnlineStatusError } from '../foundation/error-codes';
import { RtmFailureError, RtmInvalidArgumentError, RtmLimitExceededError } from '../foundation/errors';
import { isValidId } from '../foundation/ids';
import type { Session } from '../session/session';
import { PeerOnlineState, PeerSubscriptionOption } from '../foundation/states';

const MAX_QUERIED = 256;

/**
 * A number that isn't listed gives `undefined`, and `onNotice` then ignores the notice.
 */
const NOTICE_STATES: Record<number, PeerOnlineState> = {
  [UserState.offline]: PeerOnlineState.OFFLINE,
  [UserState.online]: PeerOnlineState.ONLINE,
  [UserState.unreachable]: PeerOnlineState.UNREACHABLE,
};

const QUERY_CODES = {
  rejected: QueryPeersOnlineStatusError.QUERY_PEERS_ONLINE_STATUS_ERR_REJECTED,
  timeout: QueryPeersOnlineStatusError.QUERY_PEERS_ONLINE_STATUS_ERR_TIMEOUT,
};
const SUBSCRIPTION_CODES = {
  rejected: PeerSubscriptionStatusError.PEER_SUBSCRIPTION_STATUS_ERR_REJECTED,
  timeout: PeerSubscriptionStatusError.PEER_SUBSCRIPTION_STATUS_ERR_TIMEOUT,
};
const INVALID = PeerSubscriptionStatusError.PEER_SUBSCRIPTION_STATUS_ERR_INVALID_ARGUMENT;

interface Known {
  /**
   * Missing from the subscription until the first answer or notice.
   */
  state?: PeerOnlineState;
  /** Of the last notice; both sockets bring each one. */
  seq: bigint;
}

/** Which peers are online, and whom the client follows. The list outlives a session. */
export class PeerStatuses {
  /**
   * Entries are made by `follow` alone and removed by `unsubscribe` alone.
   */
  private readonly followed = new Map<string, Known>();

  constructor(
    private readonly login: CurrentLogin,
    private readonly logger: Log,
    private readonly onChange: (states: Record<string, PeerOnlineState>) => void,
  ) {}

  async query(peerIds: string[]): Promise<Record<string, boolean>> {
    const session = this.login.requireConnected(
      QueryPeersOnlineStatusError.QUERY_PEERS_ONLINE_STATUS_ERR_USER_NOT_LOGGED_IN,
    );
    const isList = Array.isArray(peerIds) && peerIds.length > 0 && peerIds.length <= MAX_QUERIED;
    // `isList` has to come first: `every` would throw a plain TypeError on something that isn't an
    // array.
    if (!isList || !peerIds.every(isValidId))
      throw new RtmInvalidArgumentError(
        'invalid arguments',
        QueryPeersOnlineStatusError.QUERY_PEERS_ONLINE_STATUS_ERR_INVALID_ARGUMENT,
      );
    const online = await this.request(session, peerIds);
    for (const [peerId, isOnline] of online) {
      const known = this.followed.get(peerId);
      // The service's answer can't express "unreachable", so it would wrongly turn that state into
      // online or offline. Each followed peer gets an `update` of its own here, and so an event of
      // its own, even when its state is the same as before.
      if (known && known.state !== 'UNREACHABLE') this.update([[peerId, isOnline]]);
    }
    return Object.fromEntries(online);
  }

  async subscribe(peerIds: string[]): Promise<void> {
    const session = this.requireConnected();
    checkPeers(peerIds, (id) => `subscribePeersOnlineStatus peer id ${String(id)} is invalid`);
    const accounts = [...new Set(peerIds)];
    // Repeats within the list are gone by now, but peers followed already count again.
    if (accounts.length + this.followed.size > RtmLimit.followedPeers)
      throw overflow('Subscribed peers overflows');
    const refused = await this.follow(session, accounts);
    // The accepted peers stay followed in spite of this error, and their states still arrive.
    if (refused) throw failure('Subscription failed');
  }

  async unsubscribe(peerIds: string[]): Promise<void> {
    const session = this.requireConnected();
    checkPeers(peerIds, (id) => `unsubscribePeersOnlineStatus peer id ${String(id)} is invalid`);
    // Counted before repeats are removed, unlike in `subscribe`: a single id repeated beyond the
    // limit is refused.
    if (peerIds.length > RtmLimit.followedPeers) throw overflow('Unsubscribed peers overflows');
    const accounts = [...new Set(peerIds)];
    // No answer is awaited. The entries go at once, and a notice still under way finds none and is
    // dropped.
    session.line.send('UserUnsubscribe', { accounts });
    for (const account of accounts) this.followed.delete(account);
  }

  async subscribed(option: PeerSubscriptionOption): Promise<string[]> {
    this.requireConnected();
    if (option !== PeerSubscriptionOption.ONLINE_STATUS)
      throw new RtmInvalidArgumentError('Subscription option not supported', INVALID);
    // Keys of a record: whole numbers come first, in rising order.
    return Object.keys(Object.fromEntries(this.followed));
  }

  /** A new login or connection knows nothing of the list: asks for it again. */
  restore(session: Session): void {
    if (!this.followed.size) return;
    this.follow(session, [...this.followed.keys()]).catch((error: unknown) =>
      this.logger.warn('The peers are not followed any more', error),
    );
  }

  onNotice(peerId: string, state: number, seq: bigint): void {
    const known = this.followed.get(peerId);
    const next = NOTICE_STATES[state];
    // After `seq` 4, another 4 or a late 3 is dropped and 5 is taken. A new entry starts at 0, so
    // its first notice needs at least 1.
    if (!known || !next || seq <= known.seq) return;
    Object.assign(known, { state: next, seq });
    this.onChange(Object.fromEntries([[peerId, next]]));
  }

  /** Whether any account was refused. The others are followed, and their states come as an event. */
  private async follow(session: Session, accounts: string[]): Promise<boolean> {
    const { errors } = await session.line.request(
      'UserSubscribe',
      { accounts },
      'UserSubscribeRet',
      SUBSCRIPTION_CODES,
    );
    // A refusal without a name could mean any of them.
    if (errors.some(({ account }) => !account)) throw failure('Returned account is invalid');
    // An entry with code 0 is no refusal: `tom1` with 0 and `kim2` with 4 refuse `kim2` alone.
    const refused = new Set(errors.filter(({ code }) => code !== 0).map(({ account }) => account));
    const accepted = accounts.filter((account) => !refused.has(account));
    // Replaces an older entry as well. After a restore the state is unknown again and the count
    // starts at 0, so notices are taken however high the last `seq` was.
    for (const account of accepted) this.followed.set(account, { seq: 0n });
    // Not awaited: `subscribe` may resolve before the states are known. When this request fails,
    // the peers stay followed without a state until a notice or a query brings one.
    if (accepted.length)
      this.request(session, accepted).then(
        (online) => this.update([...online]),
        (error: unknown) => this.logger.warn('The peers did not tell their status', error),
      );
    return refused.size > 0;
  }

  private async request(session: Session, accounts: string[]): Promise<Map<string, boolean>> {
    const { userInfos } = await session.line.request(
      'UserStatusGet',
      { accounts },
      'UserStatusRet',
      QUERY_CODES,
    );
    // A `ts` of 5 gives true and 0 gives false. An account that the reply omits is missing from
    // the map, and so from the result of `query`.
    return new Map(userInfos.map(({ account, ts }: UserInfo) => [account, ts !== 0n]));
  }

  private update(online: [peerId: string, isOnline: boolean][]): void {
    // A peer may have been unsubscribed while the request was under way. Dropping it here also
    // makes sure that the `get` below finds an entry.
    const states = online
      .filter(([peerId]) => this.followed.has(peerId))
      .map(([peerId, isOnline]) => [peerId, isOnline ? 'ONLINE' : 'OFFLINE'] as const);
    // `seq` stays as it is, because only notices carry one; the next notice is still compared with
    // the last.
    for (const [peerId, state] of states) this.followed.get(peerId)!.state = state;
    this.onChange(Object.fromEntries(states));
  }

  private requireConnected(): Session {
    return this.login.requireConnected(
      PeerSubscriptionStatusError.PEER_SUBSCRIPTION_STATUS_ERR_USER_NOT_LOGGED_IN,
    );
  }
}

function checkPeers(peerIds: unknown, complaint: (id: unknown) => string): void {
  if (!Array.isArray(peerIds) || !peerIds.length)
    throw new RtmInvalidArgumentError('Invalid arguments: peerIds', INVALID);
  // Searches for the index, not the value, because the bad id may itself be `undefined`.
  const wrong = peerIds.findIndex((id) => !isValidId(id));
  if (wrong >= 0) throw new RtmInvalidArgumentError(complaint(peerIds[wrong]), INVALID);
}

const failure = (text: string) =>
  new RtmFailureError(text, PeerSubscriptionStatusError.PEER_SUBSCRIPTION_STATUS_ERR_FAILURE);

const overflow = (text: string) =>
  new RtmLimitExceededError(text, PeerSubscriptionStatusError.PEER_SUBSCRIPTION_STATUS_ERR_OVERFLOW);
