import type { BoardUser } from '../../../wire/board';
import { currentRun } from './synced';

/** Author and observer of a client without a member: it reads only. Members count from 1. */
export const AdminObserverId = 0;

export enum EventScope {
  /** Sent by the service alone. */
  System = 'system',
  /** Dispatched by a member. */
  Custom = 'custom',
}

export enum EventPhase {
  Dispatched = 'dispatched',
}

export enum Environment {
  Action = 'action',
  NoEffects = 'noEffects',
}

/** Member number of whoever issued the running action; in a read, of this client. */
export const getAuthorId = (): number => currentRun().author;

export const getEnvironment = (): Environment =>
  currentRun().reads ? Environment.NoEffects : Environment.Action;

/**
 * The user behind a member that enters right now. Who joins the room later has not seen earlier
 * members enter, so the model keeps what it needs of them.
 */
export function getUser(memberId: number): BoardUser {
  const { author, user } = currentRun();
  if (!user || author !== memberId) throw new Error(`member ${memberId} doesn't enter now`);
  return user;
}
