import { isSafePath, setAtPath } from '../../../src/wire/property-path';
import { ReplyCode } from '../../../src/wire/rest';
import { RoomCommand, type RoomProperties } from '../../../src/wire/room';
import { Refusal, type Call, type Router } from '../../http';
import { record } from '../fields';
import { SCENE_ROOM } from '../paths';
import type { Acting } from '../rights';
import { causeOf, malformed } from './fields';
import type { Reach } from './reach';

type Properties = Record<string, unknown>;
type Command = typeof RoomCommand.properties | typeof RoomCommand.propertiesByPath;

/** Every snapshot holds all of them. */
const MAX_LENGTH = 1_000_000;

/** A path's length is the limit of its depth, too. */
const MAX_KEY = 256;

/** These have operations of their own, with rules that a plain write would pass by. */
const OF_THE_CLASS: Record<keyof RoomProperties, true> = {
  record: true,
  processes: true,
  students: true,
  reward: true,
  extApps: true,
  streamGroups: true,
  classSchedule: true,
  groups: true,
};

function checkKey(key: string, top: string): void {
  if (!top || key.length > MAX_KEY || !isSafePath(key)) throw malformed('Not the key of a property');
  if (Object.hasOwn(OF_THE_CLASS, top))
    throw new Refusal(ReplyCode.notAllowed, `"${top}" belongs to the class`);
}

/** A name in a list is lost in JSON, and a high number makes the list that long. */
function leadsIntoList(properties: Properties, path: string): boolean {
  let level: unknown = properties;
  return path
    .split('.')
    .slice(0, -1)
    .some((name) => Array.isArray((level = (level as Properties | null | undefined)?.[name])));
}

function withPaths(old: Properties, changes: Properties): Properties {
  const properties = structuredClone(old);
  for (const [path, value] of Object.entries(changes)) {
    checkKey(path, path.split('.')[0]!);
    if (leadsIntoList(properties, path)) throw malformed('A list is replaced whole');
    setAtPath(properties, path, structuredClone(value));
  }
  return properties;
}

function commit(
  { room, by }: Acting,
  call: Call,
  properties: Properties,
  cmd: Command,
  changes: Properties,
): void {
  const cause = causeOf(call.body);
  if (JSON.stringify(properties).length > MAX_LENGTH) throw malformed('The properties hold too much');
  room.hostProperties = properties;
  room.announce(cmd, { changeProperties: changes, ...room.operated(by, cause) });
}

/** What a host keeps for everybody in a room, written by its teachers and assistants. */
export function propertyRoutes(router: Router, { rights }: Reach): void {
  router.on('PUT', `${SCENE_ROOM}/properties/:key`, (call) => {
    const acting = rights.staff(call);
    const key = call.params.key!;
    checkKey(key, key);
    const changes = { [key]: call.body.value ?? null };
    commit(acting, call, { ...acting.room.hostProperties, ...changes }, RoomCommand.properties, changes);
  });

  router.on('PUT', `${SCENE_ROOM}/properties`, (call) => {
    const acting = rights.staff(call);
    const changes = record(call.body, 'properties');
    const properties = withPaths(acting.room.hostProperties, changes);
    commit(acting, call, properties, RoomCommand.propertiesByPath, changes);
  });

  // The request names no keys, so all go. No message takes a key away: those who are there see null.
  router.on('DELETE', `${SCENE_ROOM}/properties`, (call) => {
    const acting = rights.staff(call);
    const emptied = Object.keys(acting.room.hostProperties).map((key) => [key, null] as const);
    commit(acting, call, {}, RoomCommand.properties, Object.fromEntries(emptied));
  });
}
