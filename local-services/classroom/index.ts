import type { Host } from '../host';
import type { Service } from '../service';
import { accessRoutes } from '../messaging/access';
import { ChunkServer } from '../messaging/files/chunk-server';
import { Messaging } from '../messaging/messaging';
import { chatRoutes } from '../rest/chat';
import { checkInRoutes } from '../rest/check-in';
import { pushToRoom } from '../rest/control';
import { educationRoutes } from '../rest/education';
import { handsUpRoutes } from '../rest/hands-up';
import { libraryRoutes } from '../rest/library';
import { Rights } from '../rest/rights';
import { entryRoutes } from '../rest/entry';
import { streamRoutes } from '../rest/streams';
import { Classrooms, type Neighbours } from './classrooms';

export interface ClassroomService extends Service {
  classrooms: Classrooms;
}

/** Rooms, their REST calls and the messaging that tells their members what changes. */
export function createClassroom(
  host: Host,
  media: Neighbours['media'],
  boards: Neighbours['boards'],
): ClassroomService {
  const classrooms: Classrooms = new Classrooms(host, {
    get channels() {
      return messaging;
    },
    media,
    boards,
  });
  const messaging = new Messaging(host, classrooms);
  const chunkServer = new ChunkServer(host, messaging);
  const rights = new Rights(host, classrooms);
  const routes = [
    checkInRoutes(host, classrooms, rights, boards),
    entryRoutes(host, classrooms, rights),
    streamRoutes(host, rights),
    educationRoutes(host, classrooms, rights),
    handsUpRoutes(rights),
    chatRoutes(rights, messaging),
    libraryRoutes({ host, classrooms, rights, channels: messaging, boards }),
    accessRoutes(host, messaging),
  ];
  return {
    classrooms,
    routes: (router) => routes.forEach((add) => add(router)),
    ownsSocket: (path) => path === '/rtm',
    socket: (_path, socket) => messaging.accept(socket),
    open: () => chunkServer.open(),
    close() {
      messaging.close();
      classrooms.forgetOld();
      classrooms.clear();
      return chunkServer.close();
    },
    control: {
      name: 'rtm',
      state: (room) => messaging.state(room),
      drop: (target) => messaging.drop(target),
      push: (target) => pushToRoom(classrooms, messaging, target),
      reset: () => messaging.close(),
    },
  };
}
