import type { WebSocket } from 'ws';
import type { Controlled } from './control';
import type { Router } from './http';

/** One of the services behind the main port. */
export interface Service {
  /** Adds its REST routes. */
  routes?(router: Router): void;
  /** Whether it takes the websockets of this path. */
  ownsSocket?(path: string): boolean;
  socket?(path: string, socket: WebSocket, query: URLSearchParams): void;
  /** Opens a port of its own. */
  open?(): Promise<void>;
  close?(): void | Promise<void>;
  /** What tests may do with it. */
  control?: Controlled;
}
