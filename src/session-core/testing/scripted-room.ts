import { vi } from 'vitest';
import type { EduChannelMessage, RoomSequences } from '../../wire/room';
import { EduDataController } from '../room/data-controller';
import type { EduEntryResult, Snapshot } from '../room/scene-api';

/** A room's data whose service answers as a test says. It keeps every event. */
export class ScriptedRoom {
  readonly events: [name: string, payload: Record<string, unknown>][] = [];
  readonly syncSequence = vi.fn<(room: string, from: unknown) => Promise<RoomSequences>>();
  readonly syncSnapShot = vi.fn<() => Promise<Snapshot>>();
  readonly data = new EduDataController({
    rawRoomUuid: 'math4',
    apiService: { syncSequence: this.syncSequence, syncSnapShot: this.syncSnapShot },
    emit: (name, ...payload) => this.events.push([name, payload[0] as unknown as Record<string, unknown>]),
  });

  /** The local user, amy2, has entered. */
  enter(): void {
    const tokens = { userToken: 'u', rtmToken: 'm', rtcToken: 'c' };
    const user = { uuid: 'amy2', name: 'amy', role: 'audience', streamUuid: '100002', ...tokens };
    this.data.setLocalData({ user: { ...user, streams: [], properties: {} } } as unknown as EduEntryResult);
  }

  /** Entered, with a snapshot of this number applied. */
  async join(seq: number, snapshot: Partial<Snapshot> = {}): Promise<void> {
    this.enter();
    this.syncSnapShot.mockResolvedValueOnce(snapshotAt(seq, snapshot));
    await this.data.syncFullSequence();
    this.data.BatchUpdateData();
    this.events.length = 0;
  }

  push(message: EduChannelMessage): void {
    this.data.appendBuffer({ seqId: message.sequence, cmd: message.cmd, data: message.data });
    this.data.asyncBatchUpdateData(500);
  }

  names(): string[] {
    return this.events.map(([name]) => name).filter((name) => name !== 'seqIdChanged');
  }
}

export const snapshotAt = (seq: number, more: Partial<Snapshot> = {}): Snapshot => ({
  seq,
  roomProperties: {},
  users: [],
  ...more,
});

/** A change that can be told by its number: property "n" becomes it. */
export const numbered = (sequence: number): EduChannelMessage => ({
  sequence,
  cmd: 4,
  version: 1,
  data: { changeProperties: { [`n${sequence}`]: true }, operator: {}, cause: {} },
});
