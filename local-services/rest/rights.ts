import { ReplyCode, Role } from '../../src/wire/rest';
import type { Classrooms } from '../classroom/classrooms';
import { isStaff, type Member } from '../classroom/member';
import type { Room } from '../classroom/room';
import type { Host } from '../host';
import { Refusal, type Call } from '../http';
import type { Claims } from '../tokens';
import { optionalUserName } from './fields';

/** Who asks, in which room. */
export interface Acting {
  room: Room;
  by: Member;
}

const notAllowed = (why: string): Refusal => new Refusal(ReplyCode.notAllowed, why);

/** Every right is looked up when it is used: a token says who somebody is, and at most where and as what. */
export class Rights {
  constructor(
    private readonly host: Host,
    private readonly classrooms: Classrooms,
  ) {}

  /** The uuid of the acting user. */
  user(call: Call): string {
    return this.open(call).claims.user;
  }

  /** The acting user, with the one role that the token allows if it names one. */
  bearer(call: Call): { user: string; role?: Role } {
    const { user, role } = this.open(call).claims;
    return { user, role };
  }

  /** Another token for the acting user: it opens no more than the one shown, and no longer. */
  tokenAgain(call: Call): string {
    const { claims, expires } = this.open(call);
    const { tokens, now } = this.host;
    return tokens.sign('rtm', claims, expires / 1000 - Math.floor(now() / 1000));
  }

  /** At the door of a room: for oneself, in a role that the token allows, and under its name if it has one. */
  comingAs(call: Call, role: Role): { user: string; userName: string } {
    const user = this.self(call);
    const { claims } = this.open(call);
    checkRole(claims, role);
    return { user, userName: optionalUserName({ userName: claims.name ?? call.body.userName }) ?? user };
  }

  /** Only for oneself. */
  self(call: Call): string {
    const user = this.user(call);
    if (user !== call.params.user) throw notAllowed('Only for yourself');
    return user;
  }

  /** Who has checked in may read, as a page does on its way in. Only who is present acts. */
  member(call: Call): Acting {
    const acting = this.knownMember(call);
    const { by } = acting;
    const acts = call.method !== 'GET';
    if (!by.admitted || (acts && !by.present)) throw notAllowed('You are not in this room');
    if (isStaff(by)) this.host.costs.trustPayer();
    return acting;
  }

  /** Also somebody who was removed from the room. */
  knownMember(call: Call): Acting {
    const { claims } = this.open(call);
    const room = this.classrooms.find(call.params.room!);
    if (!room) throw new Refusal(ReplyCode.notFound, 'No such room');
    const by = room.members.get(claims.user);
    if (!by) throw notAllowed('You are not in this room');
    checkRole(claims, by.role);
    return { room, by };
  }

  staff(call: Call): Acting {
    const acting = this.member(call);
    if (!isStaff(acting.by)) throw notAllowed('Only for teachers and assistants');
    return acting;
  }

  student(call: Call): Acting {
    const acting = this.member(call);
    if (acting.by.role !== Role.student) throw notAllowed('Only for students');
    return { ...acting, by: presentMember(acting.room, acting.by.userUuid) };
  }

  /** On the path of a user: the user itself, or a teacher or assistant of the room. */
  overUser(call: Call): Acting & { target: Member } {
    const acting = this.member(call);
    if (acting.by.userUuid !== call.params.user && !isStaff(acting.by))
      throw notAllowed('Only for teachers and assistants');
    return { ...acting, target: presentMember(acting.room, call.params.user) };
  }

  private open(call: Call): { claims: Claims['rtm']; expires: number } {
    const { headers, params } = call;
    const opened = this.host.tokens.open('rtm', headers['x-orvana-token']);
    if ('error' in opened || opened.claims.user !== headers['x-orvana-uid'])
      throw new Refusal(ReplyCode.badToken, 'The token is wrong or has expired');
    const { user, room = params.room } = opened.claims;
    if (params.room !== undefined && room !== params.room) throw notAllowed('The token is for another room');
    if (headers.token) this.checkEntryToken(headers.token, params.room, user);
    return opened;
  }

  private checkEntryToken(token: unknown, room: string | undefined, user: string): void {
    const opened = this.host.tokens.open('user', token);
    const isRight =
      !('error' in opened) &&
      opened.claims.user === user &&
      (room === undefined || opened.claims.room === room);
    if (!isRight) throw new Refusal(ReplyCode.badToken, 'The entry token is wrong or has expired');
  }
}

function checkRole({ role }: Claims['rtm'], wanted: Role): void {
  if (role !== undefined && role !== wanted) throw notAllowed('The token is for another role');
}

/** Whoever has checked in, present or not. */
export function admittedMember(room: Room, user: unknown): Member {
  const member = typeof user === 'string' ? room.members.get(user) : undefined;
  if (!member?.admitted) throw new Refusal(ReplyCode.notFound, 'No such user in this room');
  return member;
}

export function presentMember(room: Room, user: unknown): Member {
  const member = typeof user === 'string' ? room.members.get(user) : undefined;
  if (!member?.present) throw new Refusal(ReplyCode.notFound, 'No such user in this room');
  return member;
}
