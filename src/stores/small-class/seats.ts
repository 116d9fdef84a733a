import type { EduStream, EduUser } from '../../session-core/room/records';
import type { RoomInfo, RosterUserInfo } from '../contract';
import { difference } from '../list-index';

/** What rows depend on besides their users and streams. */
export interface Look {
  viewer: RoomInfo;
  podium: ReadonlySet<string>;
  /** Who may write on the board. */
  granted: ReadonlySet<string>;
  stars: ReadonlyMap<string, number>;
}

/** One person's place in the roster. The row is made when it is asked for, and again after a change. */
interface Seat {
  user: EduUser;
  row?: RosterUserInfo;
}

const suits = ({ uid, onPodium, whiteboardGranted, stars }: RosterUserInfo, look: Look): boolean =>
  onPodium === look.podium.has(uid) &&
  whiteboardGranted === look.granted.has(uid) &&
  stars === (look.stars.get(uid) ?? 0);

/** Everybody's place in the roster. A message changes one person of hundreds, and only that row is made again. */
export class Seats {
  private users: readonly EduUser[] = [];
  private streams: readonly EduStream[] = [];
  private look?: Look;
  private inOrder: readonly Seat[] = [];
  private readonly byUser = new Map<string, Seat>();

  /** In the order of `users`. */
  follow(users: readonly EduUser[], streams: readonly EduStream[], look: Look): readonly Seat[] {
    if (users !== this.users) this.takeUsers(users);
    if (streams !== this.streams) this.takeStreams(streams);
    if (look !== this.look) this.takeLook(look);
    return this.inOrder;
  }

  private takeUsers(users: readonly EduUser[]): void {
    const { start, gone, come } = difference(this.users, users);
    const seats = come.map((user): Seat => {
      const known = this.byUser.get(user.userUuid);
      return known?.user === user ? known : { user };
    });
    for (const { userUuid } of gone) this.byUser.delete(userUuid);
    for (const seat of seats) this.byUser.set(seat.user.userUuid, seat);
    this.inOrder = this.inOrder.toSpliced(start, gone.length, ...seats);
    this.users = users;
  }

  private takeStreams(streams: readonly EduStream[]): void {
    const { gone, come } = difference(this.streams, streams);
    for (const { userInfo } of [...gone, ...come]) {
      const seat = this.byUser.get(userInfo.userUuid);
      if (seat) seat.row = undefined;
    }
    this.streams = streams;
  }

  private takeLook(look: Look): void {
    const isSameViewer = look.viewer === this.look?.viewer;
    for (const seat of this.inOrder)
      if (seat.row && !(isSameViewer && suits(seat.row, look))) seat.row = undefined;
    this.look = look;
  }
}
