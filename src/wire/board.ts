/**
 * The whiteboard's socket. The service numbers and relays actions and knows nothing of shapes: one
 * action is one call of a public operation of the model's root, with plain JSON arguments.
 */

export type Json = null | boolean | number | string | Json[] | { [key: string]: Json };

export type BoardClientMessage =
  | {
      t: 'hello';
      v: 1;
      token: string;
      /** Session of the previous connection, to be taken over. */
      session: string | null;
      client: string;
      /** Hash of the model library's formats; all members of a room have the same. */
      schema: string;
      payload: Json;
      /** Frame of a snapshot that this client couldn't load: it wants the whole log in its place. */
      passOver?: number;
    }
  | { t: 'write'; q: number; on: boolean; device: string }
  /** `c` counts 1, 2, 3 … per session, custom events included. */
  | { t: 'act'; c: number; m: string; p: Json[] }
  | { t: 'evt'; c: number; n: string; p: [Json] }
  | { t: 'pong'; i: number }
  /** The model without unconfirmed own actions, exactly after frame `f`. */
  | { t: 'snap'; f: number; d: Json };

export interface BoardSlice {
  uuid: string;
  roomUUID: string;
  beginTimestamp: number;
}

interface FrameHead {
  t: 'f';
  /** Previous + 1. */
  f: number;
  /** Ms, never falling. */
  ts: number;
  /** Member number and session of the author, stamped by the service. */
  a: number;
  s: string;
}

export interface BoardUser {
  /** From the token. */
  userId: string;
  session: string;
  payload: Json;
}

/** What a page of the classroom gives as its user's payload. */
export interface CursorPayload {
  userId: string;
  avatar: string;
  cursorName: string;
  /** Assistants draw without a name at their pointer. */
  disappearCursor: boolean;
}

export type BoardFrame = FrameHead &
  (
    | { k: 'enter'; user: BoardUser; device: string }
    | { k: 'leave' }
    | { k: 'act'; c: number; m: string; p: Json[] }
    | { k: 'evt'; c: number; n: string; p: [Json] }
    /** In place of an action that its author had no right to: it has no effect, and he takes it back. */
    | { k: 'void'; c: number }
  );

export type BoardServiceMessage =
  | {
      t: 'welcome';
      session: string;
      member: number | null;
      /** Highest `c` logged for this session. */
      ack: number;
      slice: BoardSlice;
      now: number;
      /** Null: a new model with the one scene "/init". */
      snap: { f: number; ts: number; d: Json } | null;
      frames: BoardFrame[];
    }
  | BoardFrame
  /** Parts of a model that come after its snapshot. The local service has none. */
  | { t: 'scopes'; slices: Json[] }
  | { t: 'written'; q: number; member: number | null; f: number }
  | { t: 'ping'; i: number }
  | { t: 'snap?'; f: number }
  | { t: 'slice'; slice: BoardSlice }
  | { t: 'kick'; reason: string }
  | { t: 'bye'; code: number; reason: string };

/** Codes of "bye" and of the socket's close. */
export const BoardClose = { malformed: 4400, badToken: 4401, kicked: 4403, otherSchema: 4409 } as const;

/** Arguments of one action, as JSON text. */
export const MAX_ACTION_BYTES = 1_000_000;

export interface BoardRegions {
  default: string;
  regions: Record<string, { api: string[]; ws: string[] }>;
}
