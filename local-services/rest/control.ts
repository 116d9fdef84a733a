import { ReplyCode } from '../../src/wire/rest';
import type { RoomCommand } from '../../src/wire/room';
import type { Classrooms } from '../classroom/classrooms';
import { RECEIVED_KINDS, type Controlled, type PushTarget } from '../control';
import type { Host } from '../host';
import { Refusal, type Call, type Router } from '../http';
import type { Channels } from '../messaging/channels';
import type { Claims, Kind } from '../tokens';
import { name, optionalName, optionalNumber, record } from './fields';

/** Settings that a running process can take over: the others are read only at its start. */
const CHANGEABLE = new Set([
  'graceSeconds',
  'boardGraceSeconds',
  'podiumLimit',
  'closeDelaySeconds',
  'recording',
  'maxUploadMb',
  'storageVendor',
  'icePasswordPrefix',
]);

const target = ({ body }: Call) => ({
  room: name(body, 'room'),
  user: typeof body.user === 'number' ? String(body.user) : optionalName(body, 'user'),
});

/** `/test/…`: what tests stage and ask. */
export const controlRoutes =
  (host: Host, classrooms: Classrooms, sockets: Set<unknown>, services: () => Controlled[]) =>
  (router: Router) => {
    const { control } = host;
    const service = ({ body }: Call): Controlled => {
      const found = services().find((s) => s.name === body.service);
      if (!found) throw new Refusal(ReplyCode.malformed, 'No such service');
      return found;
    };

    router.on('POST', '/test/answer', ({ body }) => {
      control.stage({
        match: name(body, 'match'),
        body: body.body,
        status: optionalNumber(body, 'status'),
        result: optionalName(body, 'result'),
        delay: optionalNumber(body, 'delay') ?? 0,
        times: optionalNumber(body, 'times') ?? 1,
      });
    });

    router.on('POST', '/test/drop', (call) => {
      service(call).drop?.({ ...target(call), hold: optionalNumber(call.body, 'hold') ?? 0 });
    });

    router.on('POST', '/test/push', (call) => {
      service(call).push?.({ ...target(call), message: record(call.body, 'message') });
    });

    router.on('GET', '/test/received', ({ query }) => {
      const kind = RECEIVED_KINDS.find((k) => k === query.get('kind'));
      if (!kind) throw new Refusal(ReplyCode.malformed, 'No such kind');
      return control.receivedSince(kind, Number(query.get('since') ?? 0));
    });

    router.on('GET', '/test/state', ({ query }) => {
      const uuid = query.get('room') ?? undefined;
      const room = uuid === undefined ? undefined : classrooms.find(uuid);
      return {
        rooms: classrooms.uuids(),
        timers: classrooms.timers(),
        sockets: sockets.size,
        ...(room && { room: room.snapshot() }),
        ...Object.fromEntries(services().map((s) => [s.name, s.state?.(uuid)])),
      };
    });

    router.on('POST', '/test/token', ({ body }) => {
      const claims = record(body, 'claims') as unknown as Claims[Kind];
      return {
        token: host.tokens.sign(name(body, 'kind') as Kind, claims, optionalNumber(body, 'seconds')),
      };
    });

    router.on('POST', '/test/clock', ({ body }) => {
      host.shiftClock(optionalNumber(body, 'offset') ?? 0);
      classrooms.forgetOld();
    });

    router.on('POST', '/test/config', ({ body }) => {
      if (!Object.keys(body).every((name) => CHANGEABLE.has(name)))
        throw new Refusal(ReplyCode.malformed, "One of these settings can't be changed now");
      Object.assign(host.settings, body);
    });

    router.on('POST', '/test/reset', () => {
      control.reset();
      classrooms.clear();
      for (const service of services()) service.reset?.();
    });
  };

/** Pushes a room message with the next number, or a text as it stands. */
export function pushToRoom(
  classrooms: Classrooms,
  channels: Channels,
  { room: uuid, user, message }: PushTarget,
): void {
  if (typeof message.raw === 'string') {
    if (user === undefined) channels.toChannel(uuid, message.raw);
    else channels.toUser(user, message.raw);
    return;
  }
  const room = classrooms.find(uuid);
  if (!room) throw new Refusal(ReplyCode.notFound, 'No such room');
  room.announce(message.cmd as typeof RoomCommand.custom, record(message, 'data'));
}
