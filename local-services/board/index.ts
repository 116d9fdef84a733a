import { httpBase, wsBase } from '../../src/wire/scheme';
import type { BoardRegions } from '../../src/wire/board';
import type { Host } from '../host';
import { Bare } from '../http';
import type { Service } from '../service';
import { BoardIds } from './ids';
import { recordingRoutes } from './recordings/routes';
import { BoardRooms, type MemberOf } from './rooms';

export interface BoardService extends Service {
  /** The whiteboard of a classroom, kept over a restart. */
  idOf(roomUuid: string): string;
  /** Puts a removed user out. */
  remove(roomUuid: string, user: string): void;
  /** Nobody gets to its board any more; the next class of this name gets an empty one. */
  forget(roomUuid: string): void;
}

const DEFAULT_REGION = 'cn-hz';
const REGIONS = [DEFAULT_REGION, 'sg', 'gb-lon', 'us-sv'];

/** Ids are made by this service: nothing else may name a folder. */
const SOCKET_PATH = /^\/v5\/rooms\/([0-9a-f]{32})\/socket$/;

/** One machine stands for every region. */
function regions({ settings }: Host): BoardRegions {
  const address = `${settings.publicHost}:${settings.port}`;
  const region = { api: [httpBase(address)], ws: [wsBase(address)] };
  return { default: DEFAULT_REGION, regions: Object.fromEntries(REGIONS.map((name) => [name, region])) };
}

/**
 * The shared whiteboards: orders the actions of all members and keeps them. `memberOf` tells how a
 * user stands in a classroom now: tokens live on.
 */
export function createBoard(host: Host, memberOf: MemberOf): BoardService {
  const ids = new BoardIds(host);
  const rooms = new BoardRooms(host, ids, memberOf);
  return {
    idOf: (roomUuid) => ids.idOf(roomUuid),
    remove: (roomUuid, user) => rooms.remove(roomUuid, user),
    forget: (roomUuid) => rooms.forget(roomUuid),
    routes(router) {
      router.on('GET', '/v5/configs/regions', () => new Bare(regions(host)));
      recordingRoutes(router, host, ids, rooms);
    },
    ownsSocket: (path) => SOCKET_PATH.test(path),
    socket(path, socket) {
      const [, id] = SOCKET_PATH.exec(path)!;
      rooms.accept(id!, socket);
    },
    close: () => rooms.reset(),
    control: rooms,
  };
}
