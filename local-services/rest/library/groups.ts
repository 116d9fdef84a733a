/*
 * Puts the calling member into a group of its room and answers with that group. The search and the
 * joining run in one synchronous handler, so no other request can take the last place in between.
 */
import { randomUUID } from 'node:crypto';
import { ReplyCode, Role, type Group } from '../../../src/wire/rest';
import { Refusal, type Router } from '../../http';
import { roleConfigOf, wholeNumber } from './fields';
import type { Reach } from './reach';

/** Whoever asks gets a place: in the group that it has, in the first of that size with room, or in a new one. */
export function groupRoutes(router: Router, { rights }: Reach): void {
  router.on('POST', '/:region/grouping/apps/:app/v1/rooms/:room/groups', (call): Group => {
    const { room, by } = rights.member(call);
    if (by.role === Role.observer) throw new Refusal(ReplyCode.notAllowed, 'Observers join no groups');
    const memberLimit = wholeNumber(call.body, 'memberLimit', 1);
    const roleConfig = roleConfigOf(call.body);
    const own = room.groups.find(({ members }) => members.includes(by.userUuid));
    // Asking again changes nothing: the member gets its group as it stands, even if the limits
    // sent now are different.
    if (own) return own;

    const open = room.groups.find((g) => g.memberLimit === memberLimit && g.members.length < memberLimit);
    // An open group keeps its own uuid and roleConfig; the request's roleConfig counts only for a
    // new group.
    const { members, ...terms } = open ?? { groupUuid: randomUUID(), memberLimit, roleConfig, members: [] };
    const joined = { ...terms, members: [...members, by.userUuid] };
    room.groups = open ? room.groups.map((g) => (g === open ? joined : g)) : [...room.groups, joined];
    room.announceProperties(['groups'], by);
    return joined;
  });
}
