/*
 * Puts the cloud disk behind HTTP routes: each handler checks who asks, reads the fields it needs
 * and hands them to the shared `Resources`. An upload is first permitted through `sts`, then
 * reported by the callback; a document also needs the `PUT` on its uuid, after its conversion, to
 * be listed. Apart from the requests, a timer tidies the uploads from the start until `close`.
 */
import type { ConversionOptions } from '../../../src/wire/resources';
import { ReplyCode } from '../../../src/wire/rest';
import type { BoardService } from '../../board';
import type { Classrooms } from '../../classroom/classrooms';
import { isStaff } from '../../classroom/member';
import type { Host } from '../../host';
import { Refusal, type Call, type Router } from '../../http';
import type { Service } from '../../service';
import { list, name, optionalName, optionalNumber, record } from '../../rest/fields';
import { Rights } from '../../rest/rights';
import type { Conversions } from '../conversion';
import type { Storage } from '../storage';
import { Resources, type Announcement } from './resources';

/**
 * Without the region, because the callback route has none.
 */
const ROOM = '/edu/apps/:app/v1/rooms/:room';
const RESOURCES = `/:region${ROOM}/resources`;

const TIDY_EVERY_MS = 10 * 60_000;

interface Neighbours {
  classrooms: Classrooms;
  board: Pick<BoardService, 'idOf'>;
  storage: Storage;
  conversions: Conversions;
}

function conversionOf(body: Call['body']): ConversionOptions | undefined {
  if (!body.conversion) return undefined;
  const asked = record(body, 'conversion');
  const { type } = asked;
  if (type !== 'dynamic' && type !== 'static')
    throw new Refusal(ReplyCode.malformed, '"type" is missing or wrong');
  const scale = optionalNumber(asked, 'scale') ?? 1;
  return {
    type,
    preview: asked.preview === true,
    scale,
    outputFormat: optionalName(asked, 'outputFormat') ?? 'png',
  };
}

function announcementOf({ params, body }: Call, user: string): Announcement {
  // A missing size becomes -1 and is refused below together with negative numbers and fractions. 0
  // passes here.
  const size = optionalNumber(body, 'size') ?? -1;
  if (!Number.isInteger(size) || size < 0)
    throw new Refusal(ReplyCode.malformed, '"size" is missing or wrong');
  return {
    room: params.room!,
    user,
    resourceUuid: name(params, 'uuid'),
    // A file may be called ".mp3", or "notes".
    resourceName: optionalName(body, 'resourceName') ?? '',
    ext: optionalName(body, 'ext') ?? '',
    size,
    conversion: conversionOf(body),
  };
}

/** The cloud disks: everybody in a room reads its list, teachers and assistants change it. */
export function createResources(
  host: Host,
  { classrooms, board, storage, conversions }: Neighbours,
): Service {
  const resources = new Resources(host, storage, conversions);
  const rights = new Rights(host, classrooms);
  // The error is caught here, so neither the timer nor `close` meets a rejected promise, and a
  // failed round leaves the next one to try again.
  const tidy = () => resources.tidy().catch((error: unknown) => host.log("uploads can't be tidied", error));
  // The first round runs at once, for what an earlier run of the process has left behind.
  const tidied = tidy();
  // `unref` keeps this timer from holding the process open by itself.
  const timer = setInterval(tidy, TIDY_EVERY_MS).unref();

  function routes(router: Router): void {
    router.on('GET', RESOURCES, (call) => {
      rights.member(call);
      return resources.list(call.params.room!);
    });

    router.on('GET', `/:region${ROOM}/users/:user/resources`, (call) => {
      // Staff may read the list of any user in the room; everybody else has to pass `self` as
      // well.
      if (!isStaff(rights.member(call).by)) rights.self(call);
      return resources.list(call.params.room!, call.params.user);
    });

    router.on('PUT', `${RESOURCES}/:uuid/sts`, (call) => {
      // The uploader is whoever the rights check has found, not a name from the body.
      const { by } = rights.staff(call);
      return resources.permit(announcementOf(call, by.userUuid), call.params.app!);
    });

    // It comes without headers: the token of the upload is in the body.
    router.on('POST', `${ROOM}/resources/callback`, ({ params, body }) =>
      resources.arrived(params.room!, body.sign),
    );

    router.on('PUT', `${RESOURCES}/:uuid`, (call) => {
      rights.staff(call);
      const { params, body } = call;
      // Pages and task token in the body are not passed on, so a client can't put its own into the
      // list.
      return resources.record({
        room: params.room!,
        resourceUuid: params.uuid!,
        resourceName: optionalName(body, 'resourceName') ?? '',
        url: name(body, 'url'),
        taskUuid: optionalName(body, 'taskUuid'),
      });
    });

    router.on('DELETE', RESOURCES, (call) => {
      rights.staff(call);
      return resources.remove(call.params.room!, list(call.body, 'resourceUuids'));
    });

    // For the whiteboard's older converter. Documents are converted when they arrive, so this starts nothing.
    router.on('POST', '/v5/conversions', ({ headers, body }) => {
      const token = host.tokens.open('board', headers.token);
      if ('error' in token) throw new Refusal(ReplyCode.badToken, 'The token is wrong or has expired');
      const upload = resources.listedAt(name(body, 'url'));
      const { room: boardId, user } = token.claims;
      // The token names the board's room, so the classroom has to be translated by `idOf` before
      // the two can be compared. An unknown address, a file without a task, another room and a
      // removed user all get the same answer.
      if (!upload?.task || board.idOf(upload.room) !== boardId || classrooms.hasRemoved(upload.room, user))
        throw new Refusal(ReplyCode.notFound, "No such document in this room's cloud disk");
      return upload.task;
    });
  }

  return {
    routes,
    async close() {
      clearInterval(timer);
      // When the service closes soon after its start, the first round may still be at work on the
      // files.
      await tidied;
    },
  };
}
