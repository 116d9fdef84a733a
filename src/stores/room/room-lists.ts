import { runInAction } from 'mobx';
import { EduRoleTypeEnum } from '../../session-core';
import type { EduClassroomManager } from '../../session-core/room/classroom-manager';
import type { EduStream } from '../../session-core/room/records';
import type { RoomStore } from './index';
import type { Visit } from './visit';

/**
 * Brings the room's users and streams into the scene store. A sync changes hundreds of them in one
 * go: the lists are renewed once, right after it, and not for every single one.
 */
export class RoomLists {
  private usersDue = false;
  private streamsDue = false;

  constructor(
    private readonly store: RoomStore,
    private readonly visit: Visit,
    private readonly classroom: EduClassroomManager,
  ) {}

  refreshUsers(): void {
    this.schedule();
    this.usersDue = true;
  }

  refreshStreams(): void {
    this.schedule();
    this.streamsDue = true;
  }

  private schedule(): void {
    if (!this.usersDue && !this.streamsDue) queueMicrotask(() => this.refresh());
  }

  private refresh(): void {
    const { usersDue, streamsDue, store, classroom } = this;
    this.usersDue = false;
    this.streamsDue = false;
    if (this.visit.isOver) return;
    runInAction(() => {
      if (usersDue) store.record.userList = classroom.getFullUserList();
      if (streamsDue) takeStreams(store, classroom);
    });
  }
}

/** The streams reserved for the local user are listed from the start: they count once they begin. */
const begunStreams = (classroom: EduClassroomManager): EduStream[] =>
  (classroom.data?.streamList ?? []).filter(({ state }) => state).map(({ stream }) => stream);

/** A teacher's own share is followed by its own stream. */
export function takeStreams({ sceneStore, roomInfo }: RoomStore, classroom: EduClassroomManager): void {
  sceneStore.updateStreamList(begunStreams(classroom));
  if (roomInfo.userRole !== EduRoleTypeEnum.teacher)
    sceneStore.sharing = sceneStore.screenShareStreamList.length > 0;
}
