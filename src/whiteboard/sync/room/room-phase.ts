/** Where a live room stands. `Disconnected` is final. */
export enum RoomPhase {
  Connecting = 'connecting',
  Connected = 'connected',
  Reconnecting = 'reconnecting',
  Disconnecting = 'disconnecting',
  Disconnected = 'disconnected',
}

/** A room that connects for the first time counts as writable already. */
export const isCutOff = (phase: RoomPhase): boolean =>
  phase !== RoomPhase.Connecting && phase !== RoomPhase.Connected;
