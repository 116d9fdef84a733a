import { ReplyCode } from '../../../src/wire/rest';
import { digest } from '../../../src/wire/digest';
import { setRecording } from '../../classroom/lesson';
import type { Room } from '../../classroom/room';
import { Refusal, type Call, type Router } from '../../http';
import { EDU_ROOM } from '../paths';
import type { Acting } from '../rights';
import { wholeNumber } from './fields';
import type { Reach } from './reach';

const PAGE = 50;

/** No recorder runs here: unless the setting has recordings marked, none starts and the list is empty. */
export function recordingRoutes(router: Router, { host, classrooms, rights }: Reach): void {
  function recorder(call: Call): Acting {
    const acting = rights.staff(call);
    if (host.settings.recording === 'off')
      throw new Refusal(ReplyCode.notOfferedHere, 'Recording is not offered here');
    return acting;
  }

  /** The list is for the room's members, and for whoever has the installation's credential. */
  function listedRoom(call: Call): Room {
    const { authorization } = call.headers;
    if (authorization === undefined) return rights.member(call).room;
    const { restToken } = host.settings;
    // Digests are compared, so that the time it takes tells nothing of the credential.
    if (!restToken || digest(authorization) !== digest(`Basic ${restToken}`))
      throw new Refusal(ReplyCode.badToken, 'The credential is wrong');
    const room = classrooms.find(call.params.room!);
    if (!room) throw new Refusal(ReplyCode.notFound, 'No such room');
    return room;
  }

  router.on('GET', `${EDU_ROOM}/records`, (call) => {
    const { recordings } = listedRoom(call);
    const from = wholeNumber(Object.fromEntries(call.query), 'nextId', 0, 0);
    const next = from + PAGE;
    return { list: recordings.slice(from, next), ...(next < recordings.length && { nextId: next }) };
  });

  router.on('POST', `${EDU_ROOM}/records/start`, (call) => {
    const { room, by } = recorder(call);
    setRecording(room, 1, by);
    return { recordId: room.recordings.at(-1)!.recordId };
  });

  router.on('POST', `${EDU_ROOM}/records/:record/stop`, (call) => {
    const { room, by } = recorder(call);
    const recording = room.recordings.find(({ recordId }) => recordId === call.params.record);
    if (!recording) throw new Refusal(ReplyCode.notFound, 'No such recording');
    if (recording.endTime === undefined) setRecording(room, 0, by);
    return recording;
  });
}
