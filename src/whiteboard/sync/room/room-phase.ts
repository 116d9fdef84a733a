import { RoomPhase } from '../../contract';
import { VennorPhase } from '../engine/index';

const PHASES: Record<VennorPhase, RoomPhase> = {
  [VennorPhase.Ready]: RoomPhase.Connecting,
  [VennorPhase.Connecting]: RoomPhase.Connecting,
  [VennorPhase.Connected]: RoomPhase.Connected,
  [VennorPhase.Reconnecting]: RoomPhase.Reconnecting,
  [VennorPhase.Disconnecting]: RoomPhase.Disconnecting,
  [VennorPhase.Disconnected]: RoomPhase.Disconnected,
};

export const roomPhaseOf = (phase: VennorPhase): RoomPhase => PHASES[phase];

/** A room that connects for the first time counts as writable already. */
export const isCutOff = (phase: RoomPhase): boolean =>
  phase !== RoomPhase.Connecting && phase !== RoomPhase.Connected;
