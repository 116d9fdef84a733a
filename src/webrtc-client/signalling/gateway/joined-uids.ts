import { ErrorCode, OrvanaRTCError, type JoinInfo, type Uid } from '../../foundation';

/** Whom the clients of this page have joined as: nobody can be in a channel twice. */
const joinedUidsByChannel = new Map<string, Set<Uid>>();

export function takeUid({ cname, uid }: JoinInfo): void {
  const uids = joinedUidsByChannel.get(cname) ?? new Set();
  joinedUidsByChannel.set(cname, uids);
  if (uids.has(uid)) throw new OrvanaRTCError(ErrorCode.UID_CONFLICT);
  uids.add(uid);
}

export function releaseUid({ cname, uid }: JoinInfo): void {
  const uids = joinedUidsByChannel.get(cname);
  uids?.delete(uid);
  if (!uids?.size) joinedUidsByChannel.delete(cname);
}
