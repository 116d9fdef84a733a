import { isSafePath, setAtPath } from '../../wire/property-path';
import { EduLogger } from '../logging/logger';
import type { ClassroomEvents } from './events';
import type {
  ChangeOrigin,
  EduClassroomInfo,
  EduRoomInfo,
  EduRoomStatus,
  RoomPropertyRecord,
} from './records';

/** Where a change came from; a snapshot and the local user's own changes have no origin. */
export interface Change {
  operator: ChangeOrigin;
  cause: ChangeOrigin;
  seqId?: number;
}

export const NO_ORIGIN: Change = { operator: {}, cause: {} };

const NOBODY = { userUuid: '', userName: '', role: '' } as unknown as ChangeOrigin;

/** Whoever delivers the events: the classroom's bus. */
export interface EventSink {
  emit<K extends keyof ClassroomEvents>(event: K, ...payload: ClassroomEvents[K]): unknown;
}

/** What is known of the class itself: name, status and properties. */
export class RoomRecord {
  roomInfo: Partial<EduRoomInfo> = {};
  /** Class state, start, chat switch and head count. */
  roomState: Partial<EduRoomStatus> = {};
  /** A new object after every change, so that listeners can compare it with the one they kept. */
  roomProperties: RoomPropertyRecord = {};

  roomAttrs: RoomPropertyRecord = {};

  constructor(private readonly events: EventSink) {}

  get roomUuid(): string | undefined {
    return this.roomInfo.roomUuid;
  }

  get classroom(): EduClassroomInfo {
    return {
      roomInfo: this.roomInfo,
      roomStatus: this.roomState,
      roomProperties: this.roomProperties,
    };
  }

  getClassroom(): EduClassroomInfo {
    return this.classroom;
  }

  fire<K extends keyof ClassroomEvents>(event: K, ...payload: ClassroomEvents[K]): void {
    if (event === 'local-user-removed')
      EduLogger.info(' fire # local-user-removed ', EduLogger.textOf(payload[0]));
    this.events.emit(event, ...payload);
  }

  setRoomInfo(info: Partial<EduRoomInfo> | null | undefined): void {
    this.roomInfo = { ...this.roomInfo, ...info };
    EduLogger.info('roomInfo ', this.roomInfo);
    this.announce(NO_ORIGIN);
  }

  /** Tells nobody when nothing changed. */
  setRoomStatus(partial: Partial<EduRoomStatus>, cause: ChangeOrigin = {}): void {
    const before = this.roomState;
    const names = Object.keys(partial) as (keyof EduRoomStatus)[];
    if (names.every((name) => Object.is(before[name], partial[name]))) return;
    this.roomState = { ...before, ...partial };
    EduLogger.info('### setRoomStatus ', partial);
    this.announce({ operator: {}, cause });
  }

  /** Top-level keys replace their old value whole; the others stay. */
  setRoomProperties(changes: RoomPropertyRecord, operator?: ChangeOrigin, cause: ChangeOrigin = {}): void {
    this.roomProperties = { ...this.roomProperties, ...changes };
    EduLogger.info('### setRoomProperties ', EduLogger.textOf(changes));
    this.announce({ operator: operator ?? NOBODY, cause });
  }

  /** Each key is a path: dots separate levels. */
  setRoomBatchProperties(
    changes: RoomPropertyRecord,
    operator: ChangeOrigin = {},
    cause: ChangeOrigin = {},
  ): void {
    const properties = structuredClone(this.roomProperties);
    for (const [key, value] of Object.entries(changes)) {
      if (isSafePath(key)) setAtPath(properties, key, value);
      else EduLogger.warn('refused property path ', key);
    }
    this.roomProperties = properties;
    EduLogger.info('>>> setRoomBatchProperties ', EduLogger.textOf(changes));
    this.announce({ operator, cause });
  }

  /** As above, for changes made on this side: a key with a blank in it spoils them all. */
  updateBatchRoomProperties(changes: RoomPropertyRecord, cause?: ChangeOrigin): void {
    if (Object.keys(changes).every((key) => /^\S+$/.test(key))) {
      this.setRoomBatchProperties(changes, {}, cause);
      return;
    }
    EduLogger.error('updateBatchRoomProperties#[reached invalid chars]: ', EduLogger.textOf(changes));
  }

  updateClassroomAttrs(attributes: RoomPropertyRecord): void {
    this.roomAttrs = { ...this.roomAttrs, ...attributes };
  }

  /** What a snapshot says is all there is: properties that it lacks are gone. */
  replaceRoomProperties(properties: RoomPropertyRecord): void {
    this.roomProperties = {};
    this.setRoomProperties(properties);
  }

  protected forgetRoom(): void {
    this.roomInfo = {};
    this.roomState = {};
    this.roomProperties = {};
    this.roomAttrs = {};
  }

  private announce({ operator, cause }: Change): void {
    this.fire('classroom-property-updated', { classroom: this.classroom, operator, cause });
  }
}
