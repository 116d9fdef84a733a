/*
 * Turns numbered messaging packets into replies. `serve` picks the handler by packet name and
 * leaves the work to presence, attributes, the file index or the group lists, mostly in a callback
 * given to the connection or the control. What an account may learn is settled here: `knownTo`
 * builds a filter over other people's names, while `counts` and `members` check the channels. The
 * sequence number of the request travels along in `echo`.
 */
import {
  type GroupCountRet,
  type GroupMembersRet,
  RequestCode,
  RtmLimit,
  type RtmPacket,
} from '../../src/wire/rtm';
import type { Control } from '../control';
import type { Account } from './account';
import type { Attributes } from './attributes';
import type { ChannelWatcher } from './channels';
import type { Connection } from './connection';
import type { FileIndex, IndexAnswer } from './files/file-index';
import type { Groups } from './groups';
import type { Presence } from './presence';

/** The numbered requests that a class does without: about members, peers, attributes and files. */
export class Requests {
  constructor(
    private readonly control: Control,
    private readonly watcher: ChannelWatcher,
    private readonly groups: Groups,
    private readonly presence: Presence,
    private readonly attributes: Attributes,
    private readonly fileIndex: FileIndex,
  ) {}

  serve(connection: Connection, account: Account, { name, body }: RtmPacket): void {
    // Some packets have no `seq`; zero stands in, so that `echo` has one shape in all cases.
    const echo = { seq: 'seq' in body ? body.seq : 0n };
    switch (name) {
      case 'GroupCountGet':
        return connection.answer(name, 'GroupCountRet', echo, () => this.counts(account, body.groups));
      case 'GroupMembersGet':
        return connection.answer(name, 'GroupMembersRet', echo, () => this.members(account, body.group));
      case 'UserStatusGet':
        return connection.answer(name, 'UserStatusRet', echo, () =>
          this.presence.statuses(body.accounts, this.knownTo(account)),
        );
      case 'UserSubscribe':
        return connection.answer(name, 'UserSubscribeRet', echo, () =>
          this.presence.follow(account, body.accounts, this.knownTo(account)),
        );
      case 'UserUnsubscribe':
        return this.presence.unfollow(account, body.accounts);
      case 'AttributeReq':
        return connection.answer(name, 'AttributeRet', echo, () => this.attributes.serve(account, body));
      case 'FileUploadIndexGet':
        return this.answerUpload(connection, name, echo, () =>
          this.fileIndex.beginUpload(account.name, body),
        );
      case 'FileUploadIndexSet':
        return this.answerUpload(connection, name, echo, () => this.fileIndex.endUpload(account.name, body));
      case 'FileDownloadIndexGet':
        return connection.answer(name, 'FileDownloadIndexRet', echo, () => this.fileIndex.locate(body));
      default:
      // An acknowledgement, or a packet that only the service sends.
    }
  }

  /** Of whom he may ask: a token for one class tells of nobody else. Looked up once for all names of a request. */
  private knownTo({ name, onlyChannel: channel }: Account): (other: string) => boolean {
    if (channel === undefined) return () => true;
    const { watcher } = this;
    if (watcher.owns(channel)) {
      // Worked out once and kept by the filter, so a long list of names costs one entry check. Who
      // may not enter still finds himself, by the comparison of names.
      const isIn = watcher.mayEnter(channel, name);
      return (other) => other === name || (isIn && watcher.isKnownIn(channel, other));
    }
    const members = new Set(this.groups.members(channel).map((member) => member.name));
    return (other) => other === name || members.has(other);
  }

  /** How many sit in a class is for its members to know. */
  private counts(account: Account, channels: string[]): Partial<GroupCountRet> {
    if (channels.length > RtmLimit.countedChannels) return { code: RequestCode.overLimit };
    // Channels he may not ask about are dropped without an error, so the reply can be shorter than
    // the request: of three names with one closed to him, two counts come back.
    const open = channels.filter(
      (channel) => account.mayUse(channel) && this.watcher.mayEnter(channel, account.name),
    );
    return { groupInfos: open.map((group) => ({ group, memberCount: this.groups.members(group).length })) };
  }

  private members({ seats }: Account, channel: string): Partial<GroupMembersRet> {
    // Names ask for more than `counts` does: the account must hold a seat in the channel, not
    // merely be allowed to enter.
    if (!seats.has(channel)) return { code: RequestCode.notAMember };
    return { accounts: this.groups.members(channel).map(({ name }) => name) };
  }

  /** Here the outcome decides on the packet. What a test stages is a refusal. */
  private answerUpload(
    connection: Connection,
    request: string,
    echo: { seq: bigint },
    real: () => IndexAnswer | Promise<IndexAnswer>,
  ): void {
    this.control.answer(
      `rtm ${request}`,
      async () => {
        // The name of the reply comes out of `real` and is not known before. Its fields are spread
        // last, so they win over `echo`, just as a staged body below wins over the code `failed`.
        const [reply, fields] = await real();
        connection.send(reply, { ...echo, ...fields });
      },
      ({ body }) =>
        connection.send('FileUploadIndexErr', { ...echo, code: RequestCode.failed, ...(body as object) }),
    );
  }
}
