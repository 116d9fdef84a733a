import { action, makeObservable, observable, observableRef } from 'mobx';
import { ClassState } from '../../services/enums';
import type { EduClassroomManager } from '../../session-core/room/classroom-manager';
import type { EduStream, EduUser } from '../../session-core/room/records';

/**
 * What the service says of the class. Only this folder writes it, and the scene store a switch that the service has
 * taken; all others read it there.
 */
export class ClassRecord {
  userList: EduUser[] = [];
  /** Everybody's cameras and screens. */
  streams: EduStream[] = [];
  classState: ClassState = ClassState.beforeStart;
  /** Of the present state. In ms. */
  startTime = 0;
  isRecorded = false;
  /** Whether students may chat. */
  canChatting = true;
  manager?: EduClassroomManager = undefined;

  constructor() {
    makeObservable(this, {
      userList: observableRef,
      streams: observableRef,
      classState: observable,
      isRecorded: observable,
      canChatting: observable,
      updateStreamList: action,
      clear: action,
    });
  }

  updateStreamList(streams: EduStream[]): void {
    this.streams = streams;
  }

  /** The room was left. */
  clear(): void {
    this.userList = [];
    this.streams = [];
    this.classState = ClassState.beforeStart;
    this.startTime = 0;
    this.isRecorded = false;
    this.canChatting = true;
    this.manager = undefined;
  }
}
