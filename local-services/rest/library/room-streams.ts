/*
 * Starts, changes and ends streams, one at a time or in batches, and switches a member's screen
 * sharing. The function named first settles who owns a stream and whether the caller may act on
 * it. Then putAll or endAll does the work and announces the whole set in one go. Starting or
 * changing a stream is answered with a token for it. Switching a screen on takes its own way,
 * through screenUuidOf and putStream.
 */
import { ReplyCode } from '../../../src/wire/rest';
import type { Cause } from '../../../src/wire/room';
import { SCREEN, type Member } from '../../classroom/member';
import type { Room } from '../../classroom/room';
import {
  announceEnded,
  announceStreams,
  changeStream,
  endStream,
  putStream,
  type StreamChange,
} from '../../classroom/streams';
import { Refusal, type Call, type Router } from '../../http';
import { rtcToken } from '../entry';
import { list, oneOf, optionalName, record } from '../fields';
import { EDU_ROOM, SCENE_ROOM } from '../paths';
import type { Acting, Rights } from '../rights';
import { checkStream, readChange, screenOf, screensOf, uuidOf } from '../streams';
import { causeOf, malformed } from './fields';
import type { Reach } from './reach';

/** More than anybody has to change at once. */
const MAX_BATCH = 100;

/**
 * Used both for the check and for the stream itself, so that what is allowed is exactly what is
 * put.
 */
const SHARED_SCREEN: StreamChange = { videoSourceType: SCREEN, videoState: 1 };

/** A stream that the caller may act on; "0" is a new one. */
interface Named extends Acting {
  /**
   * The stream's owner, who need not be the caller.
   */
  target: Member;
  streamUuid: string;
  /**
   * What describes the change: the whole body for a single stream, or one entry of a batch.
   */
  fields: Record<string, unknown>;
}

const noSuchStream = (): Refusal => new Refusal(ReplyCode.notFound, 'No such stream');

/** The owner is who the path or the record names, else who has the uuid, else the caller. */
function named(rights: Rights, call: Call, streamUuid: string, fields = call.body): Named {
  const { room, by } = rights.member(call);
  // A uuid counts as held through given, whether or not its stream is live. That is how a POST can
  // start a stream under a uuid that its owner already has.
  const holder = [...room.members.values()].find(({ given }) => given.has(streamUuid));
  const user = call.params.user ?? optionalName(fields, 'userUuid') ?? (holder ?? by).userUuid;
  // The user goes into a copy of the call's params, where overUser finds its target. The call
  // itself stays as it was, so the entries of a batch don't disturb each other.
  const acting = rights.overUser({ ...call, params: { ...call.params, user } });
  // An unknown uuid has no holder and fails here as well. If one member holds "7" and the request
  // names another, the answer is that there is no such stream.
  if (streamUuid !== '0' && holder !== acting.target) throw noSuchStream();
  return { ...acting, streamUuid, fields };
}

function batchOf(rights: Rights, call: Call): Named[] {
  const entries = list(call.body, 'streams');
  if (entries.length > MAX_BATCH) throw malformed('Too many streams at once');
  return entries.map((entry) => {
    // The reader looks fields up by name, so the bare entry is wrapped to be checked as a record.
    const fields = record({ entry }, 'entry');
    return named(rights, call, optionalName(fields, 'streamUuid') ?? '0', fields);
  });
}

/** Checks all before it changes any. Gives their uuids. */
function putAll({ room, by }: Acting, streams: Named[], cause: Cause): string[] {
  const checked = streams.map(({ target, streamUuid, fields }) => {
    const change = readChange(fields);
    checkStream(room, by, target, streamUuid, change);
    return { target, streamUuid, change };
  });
  // Runs only when every check has passed. The order of the request is kept, so callers can match
  // the uuids to what they sent.
  const changed = checked.map(({ target, streamUuid, change }) =>
    changeStream(room, target, uuidOf(room, target, streamUuid, change), change),
  );
  announceStreams(room, changed, by, cause);
  return changed.map(({ stream }) => stream.streamUuid);
}

function endAll({ room, by }: Acting, streams: Pick<Named, 'target' | 'streamUuid'>[], cause: Cause): void {
  const ended = streams.flatMap(({ target: owner, streamUuid }) => {
    const stream = endStream(room, owner, streamUuid);
    // Where nothing was ended, the entry drops out and is not announced.
    return stream ? [{ owner, stream }] : [];
  });
  announceEnded(room, ended, by, cause);
}

const isLive = ({ target, streamUuid }: Named): boolean => target.streams.get(streamUuid)?.state === 1;

/**
 * Checks against the owner's first screen, or "0" if it has none, and only then asks for the uuid.
 * A refused caller therefore never gets as far as screenOf.
 */
export function screenUuidOf(room: Room, owner: Member, by: Member): string {
  checkStream(room, by, owner, screensOf(owner)[0] ?? '0', SHARED_SCREEN);
  return screenOf(room, owner);
}

/** Streams by their uuid alone, and in batches. Who may do what is the same as on a user's path. */
export function roomStreamRoutes(router: Router, { host, rights }: Reach): void {
  const one = (call: Call): Named => named(rights, call, call.params.stream!);
  const grant = (room: Room, streamUuid: string) => ({
    streamUuid,
    rtcToken: rtcToken(host, room, streamUuid),
  });
  // One stream goes in, so the first uuid is the only one. The cause comes from the same record as
  // the change.
  const put = (stream: Named) => grant(stream.room, putAll(stream, [stream], causeOf(stream.fields))[0]!);

  for (const path of ['streams/:stream', 'users/:user/streams/:stream'])
    router.on('POST', `${SCENE_ROOM}/${path}`, (call) => {
      const stream = one(call);
      if (isLive(stream)) throw new Refusal(ReplyCode.conflict, 'This stream is there already');
      return put(stream);
    });

  router.on('PUT', `${SCENE_ROOM}/streams/:stream`, (call) => {
    const stream = one(call);
    // A held uuid gets through named even when its stream is not live, so that is asked here: PUT
    // changes streams, and POST starts them.
    if (!isLive(stream)) throw noSuchStream();
    return put(stream);
  });

  router.on('DELETE', `${SCENE_ROOM}/streams/:stream`, (call) => {
    const stream = one(call);
    endAll(stream, [stream], {});
  });

  router.on('PUT', `${SCENE_ROOM}/streams`, (call) => {
    const acting = rights.member(call);
    // The batch is resolved in full, with the rights looked up for each entry, before putAll
    // starts. One entry that is refused stops them all.
    const uuids = putAll(acting, batchOf(rights, call), causeOf(call.body));
    return { streams: uuids.map((uuid) => grant(acting.room, uuid)) };
  });

  router.on('DELETE', `${SCENE_ROOM}/streams`, (call) => {
    endAll(rights.member(call), batchOf(rights, call), causeOf(call.body));
  });

  router.on('POST', `${EDU_ROOM}/users/:user/screen/:state`, (call) => {
    const { room, by, target } = rights.overUser(call);
    // Switching off ends all the screens that the target has.
    if (oneOf(call.params, 'state', [0, 1]) === 0) {
      const screens = screensOf(target).map((streamUuid) => ({ target, streamUuid }));
      return endAll({ room, by }, screens, {});
    }
    const streamUuid = screenUuidOf(room, target, by);
    putStream(room, target, streamUuid, SHARED_SCREEN, by);
    return grant(room, streamUuid);
  });
}
