import { ReplyCode, Role } from '../../src/wire/rest';
import type { Classrooms } from '../classroom/classrooms';
import { isStaff, type Member } from '../classroom/member';
import type { Room } from '../classroom/room';
import type { Host } from '../host';
import { Refusal, type Call } from '../http';

/** Who asks, in which room. */
export interface Acting {
  room: Room;
  by: Member;
}

const notAllowed = (why: string): Refusal => new Refusal(ReplyCode.notAllowed, why);

/** Every right is looked up when it is used: a token only says who somebody is. */
export class Rights {
  constructor(
    private readonly host: Host,
    private readonly classrooms: Classrooms,
  ) {}

  /** The uuid of the acting user. */
  user({ headers, params }: Call): string {
    const opened = this.host.tokens.open('rtm', headers['x-orvana-token']);
    const user = headers['x-orvana-uid'];
    if ('error' in opened || opened.claims.user !== user)
      throw new Refusal(ReplyCode.badToken, 'The token is wrong or has expired');
    if (headers.token) this.checkEntryToken(headers.token, params.room, user);
    return user;
  }

  /** Only for oneself. */
  self(call: Call): string {
    const user = this.user(call);
    if (user !== call.params.user) throw notAllowed('Only for yourself');
    return user;
  }

  member(call: Call): Acting {
    const acting = this.knownMember(call);
    if (!acting.by.admitted) throw notAllowed('You are not in this room');
    return acting;
  }

  /** Also somebody who was removed from the room. */
  knownMember(call: Call): Acting {
    const user = this.user(call);
    const room = this.classrooms.find(call.params.room!);
    if (!room) throw new Refusal(ReplyCode.notFound, 'No such room');
    const by = room.members.get(user);
    if (!by) throw notAllowed('You are not in this room');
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

  private checkEntryToken(token: unknown, room: string | undefined, user: string): void {
    const opened = this.host.tokens.open('user', token);
    const isRight =
      !('error' in opened) &&
      opened.claims.user === user &&
      (room === undefined || opened.claims.room === room);
    if (!isRight) throw new Refusal(ReplyCode.badToken, 'The entry token is wrong or has expired');
  }
}

export function presentMember(room: Room, user: unknown): Member {
  const member = typeof user === 'string' ? room.members.get(user) : undefined;
  if (!member?.present) throw new Refusal(ReplyCode.notFound, 'No such user in this room');
  return member;
}
