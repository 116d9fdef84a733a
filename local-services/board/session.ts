import type { BoardUser } from '../../src/wire/board';
import type { Connection } from './connection';
import type { Visitor } from './rights';

/** One client of a whiteboard. It outlives its socket for a while. */
export interface Session {
  id: string;
  user: BoardUser;
  visitor: Visitor;
  /** Its client's version of the model. */
  schema: string;
  /** Null while it only reads. */
  member: number | null;
  /** Number of its newest logged action. */
  ack: number;
  /** Some of its actions were passed over, and its client still waits for them. */
  isBehind: boolean;
  connection: Connection | null;
  connectedAt: number;
  /** Runs while the socket is lost. */
  grace?: NodeJS.Timeout;
}
