import type { Router } from '../../http';
import { boardRecordRoutes } from './board-record';
import { groupRoutes } from './groups';
import { listRoutes } from './lists';
import { memberRoutes } from './members';
import { propertyRoutes } from './properties';
import type { Reach } from './reach';
import { recordingRoutes } from './recordings';
import { relayRoutes } from './relays';
import { roomConfigRoutes } from './room-config';
import { roomStateRoutes } from './room-state';
import { roomStreamRoutes } from './room-streams';

const ROUTES = [
  roomConfigRoutes,
  roomStateRoutes,
  propertyRoutes,
  memberRoutes,
  roomStreamRoutes,
  listRoutes,
  relayRoutes,
  boardRecordRoutes,
  groupRoutes,
  recordingRoutes,
];

/** The operations that the client's libraries offer to a host's own code. No screen of the classroom sends them. */
export const libraryRoutes = (reach: Reach) => (router: Router) => {
  for (const add of ROUTES) add(router, reach);
};
