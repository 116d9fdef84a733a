/*
 * Turns one set of options into a player buffer, choosing the class by `mode` and handing the
 * options on whole to its constructor.
 */
import {
  ReconstructionPlayerBuffer,
  type ReconstructionBufferOptions,
} from '../replay/reconstruction-player-buffer';
import { PlayerBufferMode } from './abstract-player-buffer';
import { RealtimePlayerBuffer, type RealtimeBufferOptions } from './realtime-player-buffer';

type RealtimeOrder = RealtimeBufferOptions & { mode: PlayerBufferMode.Realtime };
type ReconstructionOrder = ReconstructionBufferOptions & { mode: PlayerBufferMode.Reconstruction };

/**
 * The overloads tie each mode to its class, so that `VennorSession` gets a `RealtimePlayerBuffer`
 * without a cast.
 */
function create(options: RealtimeOrder): RealtimePlayerBuffer;
function create(options: ReconstructionOrder): ReconstructionPlayerBuffer;
function create(options: RealtimeOrder | ReconstructionOrder) {
  return options.mode === PlayerBufferMode.Realtime
    ? new RealtimePlayerBuffer(options)
    : new ReconstructionPlayerBuffer(options);
}

/** Makes the buffer of a live room or of a replay. */
export const playerBufferFactory = { create };
