/*
 * Puts the services together and runs them as one process on up to three ports: the main one, one
 * for the files of conversions and one for event reports. A request goes to the router first, and
 * what no route takes is refused or left to the page. A socket goes to the service that owns its
 * path, and is a stranger until that service trusts it. The ports really taken are written back
 * into the shared settings before the services are opened. Closing ends the services, then the
 * ports, then the claim on the data folder.
 */
import type { IncomingMessage, RequestListener } from 'node:http';
import type { Duplex } from 'node:stream';
import { WebSocketServer, type WebSocket } from 'ws';
import { ReplyCode } from '../src/wire/rest';
import { httpBase } from '../src/wire/scheme';
import { createBoard } from './board';
import { createClassroom, type ClassroomService } from './classroom';
import { claimFolder } from './data-folder';
import { createConversions, type Conversions } from './files/conversion';
import { createLogs } from './files/logs';
import { createResources } from './files/resources';
import { createStorage } from './files/storage';
import { createHost, settingsScript, type Host } from './host';
import { Bare, Router } from './http';
import { STRANGER_FRAME_BYTES, Strangers } from './limits/sockets';
import { listen, type Listener } from './listen';
import { servePage } from './page';
import { configurationRoutes } from './rest/configuration';
import { controlRoutes } from './rest/control';
import { reportRoutes } from './rest/reports';
import { createRtc } from './rtc';
import type { Service } from './service';
import { SettingError, type Settings } from './settings';

export interface Running {
  host: Host;
  /** The address to open. */
  address: string;
  /** For tests: all that the REST services answer. */
  routes: string[];
  /** For tests and tools that convert a file without a class. */
  conversions: Conversions;
  close(): Promise<void>;
}

/** Paths below which nothing is a page: an unknown one gets a refusal, not the index page. */
const SERVICE_PATH = /^\/(cn|ap|eu|na|edu|scene|api|rtm|v2|v5|upload|monitor|storage|test)(\/|$)/;

/** `sockets` are all that are open, of whichever service. */
function createServices(host: Host, sockets: Set<WebSocket>, conversions: Conversions): Service[] {
  const rtc = createRtc(host);
  // Board and classroom need each other. `classroom` is looked up only when somebody asks for a
  // member; a call while the board is still being created would throw.
  const board = createBoard(host, (room, user) => classroom.classrooms.memberOf(room, user));
  const classroom: ClassroomService = createClassroom(host, rtc, board);
  const files = createStorage(host);
  const services: Service[] = [
    { routes: configurationRoutes(host) },
    { routes: reportRoutes(host) },
    classroom,
    rtc,
    board,
    conversions,
    files,
    createLogs(host, files.storage),
    createResources(host, { classrooms: classroom.classrooms, board, storage: files.storage, conversions }),
  ];
  if (!host.settings.test) return services;
  const controlled = () => services.flatMap(({ control }) => control ?? []);
  return [...services, { routes: controlRoutes(host, classroom.classrooms, sockets, controlled) }];
}

/**
 * Starts all services. `page` answers what no service wants; by default the built page's files.
 */
export async function start(settings: Settings, page?: RequestListener): Promise<Running> {
  const host = createHost(settings);
  const release = claimFolder(settings.dataDir);
  try {
    const running = await serve(host, page);
    return { ...running, close: () => running.close().finally(release) };
  } catch (error) {
    release();
    throw error;
  }
}

async function serve(host: Host, page?: RequestListener): Promise<Running> {
  const { settings } = host;
  // Listens on nothing itself: acceptSockets hands it the upgrades. The frame limit is a
  // stranger's, and is replaced for a single socket when its service trusts it. `ws` keeps
  // `clients` up to date, so the set can be passed on while still empty.
  const sockets = new WebSocketServer({ noServer: true, maxPayload: STRANGER_FRAME_BYTES });
  const conversions = createConversions(host);
  const services = createServices(host, sockets.clients, conversions);
  const router = createRouter(host, services);
  const handler = httpHandler(host, router, page);
  const main = await listen(settings, settings.port, handler);
  // With port 0 wanted, the real one is known only now, and the address below is made from it.
  settings.port = main.port;
  acceptSockets(main, sockets, services, host);
  const cdn = await listenForFiles(settings, conversions.cdn, main);
  const reports = await listenForReports(settings, handler, host);
  await Promise.all(services.map(async (service) => service.open?.()));
  return {
    host,
    address: httpBase(`${settings.publicHost}:${settings.port}`),
    routes: router.routes,
    conversions,
    async close() {
      // These come first, since closing the listeners destroys each connection that is still open.
      await Promise.all(services.map(async (service) => service.close?.()));
      await Promise.all([main.close(), cdn.close(), reports?.close()]);
    },
  };
}

function createRouter(host: Host, services: Service[]): Router {
  const router = new Router(host);
  // Made at each request, since the router exists before the ports are settled.
  router.on('GET', '/settings.js', () => new Bare(settingsScript(host), 'text/javascript'));
  for (const service of services) service.routes?.(router);
  return router;
}

function httpHandler(host: Host, router: Router, page?: RequestListener): RequestListener {
  return (request, response) => {
    router.handle(request, response).then(
      (done) => {
        if (done) return;
        // When no route takes them, /v2/nothing is refused, while /v20 is left to the page.
        if (SERVICE_PATH.test(request.url ?? '')) router.refuse(response, ReplyCode.notFound, 'No such path');
        else if (page) page(request, response);
        else servePage(host.settings.pageDir, request, response);
      },
      (error: unknown) => {
        host.log('a request broke off', error);
        // Part of the answer may be out already, so no refusal could follow it.
        response.destroy();
      },
    );
  };
}

function acceptSockets(main: Listener, sockets: WebSocketServer, services: Service[], host: Host): void {
  // One for all servers of the port, so that both loopback addresses share the limit on strangers.
  const strangers = new Strangers(host.costs);
  const upgrade = (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    const path = (request.url ?? '/').split('?')[0]!;
    const service = services.find((s) => s.ownsSocket?.(path));
    // Node leaves an upgraded socket without an error handler, and an 'error' that nobody hears
    // would end the process.
    socket.on('error', () => socket.destroy());
    if (!service) return void socket.end('HTTP/1.1 404 Not Found\r\n\r\n');
    sockets.handleUpgrade(request, socket, head, (ws) => {
      // Before the service sees the socket: onFrames expects to find its guard and would throw
      // without it.
      strangers.add(ws, socket);
      // It was the other side's doing, and nobody may fill the terminal.
      ws.on('error', () => {});
      // For /rtm?a=1 the rest is ?a=1, whose question mark URLSearchParams ignores.
      service.socket?.(path, ws, new URLSearchParams(request.url?.slice(path.length)));
    });
  };
  for (const server of main.servers) server.on('upgrade', upgrade);
}

/** Without this port no slide can be shown: then `main` is closed again too. */
async function listenForFiles(settings: Settings, cdn: RequestListener, main: Listener): Promise<Listener> {
  try {
    const files = await listen(settings, settings.cdnPort, cdn);
    settings.cdnPort = files.port;
    return files;
  } catch (error) {
    await main.close();
    // `cdnPort` is still the wanted one here, as it is replaced only on success. Other failures
    // pass through as they are.
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
    throw new SettingError(
      `Port ${settings.cdnPort} is taken. Stop what uses it, or choose another: CDN_PORT=8401 npm start`,
    );
  }
}

/** Reports are a convenience: a class runs without them. */
async function listenForReports(
  settings: Settings,
  handler: RequestListener,
  host: Host,
): Promise<Listener | null> {
  try {
    // The same handler as on the main port, so the HTTP routes answer here too, but socket
    // upgrades are taken on the main port only.
    const reports = await listen(settings, settings.reportPort, handler);
    settings.reportPort = reports.port;
    return reports;
  } catch (error) {
    host.log(`no event reports: port ${settings.reportPort} can't be used (${(error as Error).message})`);
    return null;
  }
}
