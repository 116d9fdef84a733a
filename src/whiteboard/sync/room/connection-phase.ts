/*
 * Translates the engine's connection phases into those of a room, by a table that the compiler
 * requires to be complete; Ready already counts as connecting.
 */
import { VennorPhase } from '../engine/index';
import { RoomPhase } from './room-phase';

const PHASES: Record<VennorPhase, RoomPhase> = {
  [VennorPhase.Ready]: RoomPhase.Connecting,
  [VennorPhase.Connecting]: RoomPhase.Connecting,
  [VennorPhase.Connected]: RoomPhase.Connected,
  [VennorPhase.Reconnecting]: RoomPhase.Reconnecting,
  [VennorPhase.Disconnecting]: RoomPhase.Disconnecting,
  [VennorPhase.Disconnected]: RoomPhase.Disconnected,
};

export const roomPhaseOf = (phase: VennorPhase): RoomPhase => PHASES[phase];
