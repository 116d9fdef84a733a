import type { RequestListener } from 'node:http';
import type { DropTarget, PushTarget, ReceivedKind } from '../../local-services/control';
import { publishDeck } from '../../local-services/files/testing/publish';
import type { Running } from '../../local-services/main';
import { startProcess, type ServiceProcess } from '../../local-services/testing/process';
import { startServices as start, temporaryFolder } from '../../local-services/testing/services';
import type { Claims, Kind } from '../../local-services/tokens';
import type { LocalServices } from '../../src/wire/settings';

/** Settings of the process by their environment names, as in `{ GRACE_SECONDS: '2' }`. */
export type Environment = Record<string, string>;

/** An answer to stage: the next requests that match get it in place of the real one. */
export interface Staging {
  /** "PUT /cn/edu/", "rtc JOIN", "rtm GroupEnter", "board hello". */
  match: string;
  /** Sent as it stands. */
  body?: unknown;
  status?: number;
  /** "failed" makes a refusal, "none" no answer at all. */
  result?: 'failed' | 'none';
  /** Ms. Alone it delays the real answer. */
  delay?: number;
  times?: number;
}

export interface Received<T> {
  /** Running number; give the last one to `received` to get only what is new. */
  n: number;
  at: number;
  record: T;
}

type Socketed = 'rtm' | 'rtc' | 'board';

/** Running services, and what a test may do behind their back. */
export class Services {
  constructor(
    /** What the page reads from /settings.js. */
    readonly settings: LocalServices,
    private readonly stop: () => Promise<void>,
  ) {}

  /** The address of the page. */
  get origin(): string {
    return `http://localhost:${this.settings.port}`;
  }

  get socketOrigin(): string {
    return `ws://localhost:${this.settings.port}`;
  }

  stage(staging: Staging): Promise<void> {
    return this.post('answer', staging);
  }

  /** Closes sockets and refuses new ones for `hold` ms. `user` is a uuid, for rtc a uid. */
  drop(service: Socketed, target: Omit<DropTarget, 'hold'> & { hold?: number }): Promise<void> {
    return this.post('drop', { service, ...target });
  }

  push(service: Socketed, target: PushTarget): Promise<void> {
    return this.post('push', { service, ...target });
  }

  async received<T = Record<string, unknown>>(kind: ReceivedKind, since = 0): Promise<Received<T>[]> {
    return (await this.get(`received?kind=${kind}&since=${since}`)) as Received<T>[];
  }

  state(room?: string): Promise<unknown> {
    return this.get(room === undefined ? 'state' : `state?room=${encodeURIComponent(room)}`);
  }

  async token<K extends Kind>(kind: K, claims: Claims[K], seconds?: number): Promise<string> {
    const { token } = await this.post<{ token: string }>('token', { kind, claims, seconds });
    return token;
  }

  /** Shifts the service's clock by `offset` ms against the real one. */
  shiftClock(offset: number): Promise<void> {
    return this.post('clock', { offset });
  }

  configure(settings: Record<string, unknown>): Promise<void> {
    return this.post('config', settings);
  }

  /** Forgets all rooms, staged answers and records; files stay. */
  reset(): Promise<void> {
    return this.post('reset', {});
  }

  close(): Promise<void> {
    return this.stop();
  }

  private post<T = void>(path: string, body: object): Promise<T> {
    const headers = { 'Content-Type': 'application/json' };
    return this.request(path, { method: 'POST', headers, body: JSON.stringify(body) });
  }

  private get(path: string): Promise<unknown> {
    return this.request(path, {});
  }

  private async request<T>(path: string, init: RequestInit): Promise<T> {
    const response = await fetch(`${this.origin}/test/${path}`, init);
    const reply = (await response.json()) as { code: number; msg: string; data: T };
    if (reply.code !== 0) throw new Error(`/test/${path}: ${reply.code} ${reply.msg}`);
    return reply.data;
  }
}

async function readClientSettings(origin: string): Promise<LocalServices> {
  const script = await (await fetch(`${origin}/settings.js`)).text();
  return JSON.parse(script.slice(script.indexOf('{'), script.lastIndexOf('}') + 1)) as LocalServices;
}

/** An empty page, for tests that need an origin and nothing else. */
export const blankPage: RequestListener = (_request, response) => {
  response.writeHead(200, { 'Content-Type': 'text/html' }).end('<!doctype html><title>blank</title>');
};

export interface ServiceOptions {
  env?: Environment;
  /** What is served as the page; by default the built one (`npx vite build`). */
  page?: RequestListener;
}

/** Services inside the test's own process: quick, and the debugger reaches them. */
export class InnerServices extends Services {
  constructor(
    settings: LocalServices,
    private readonly running: Running,
  ) {
    super(settings, running.close);
  }

  /** Converts a file as after an upload. */
  publishDeck(bytes: Uint8Array, ext?: string): ReturnType<typeof publishDeck> {
    return publishDeck(this.running, bytes, ext);
  }
}

export async function startServices({ env = {}, page }: ServiceOptions = {}): Promise<InnerServices> {
  const running = await start(env, page);
  return new InnerServices(await readClientSettings(running.address), running);
}

/** The services as a process of their own, which can be ended and stalled. */
export class ServicesProcess extends Services {
  constructor(
    settings: LocalServices,
    private process: ServiceProcess,
    private readonly env: Environment,
    tidy: () => void,
  ) {
    super(settings, async () => {
      await this.kill();
      tidy();
    });
  }

  get pid(): number {
    return this.process.child.pid!;
  }

  /** Ends it at once, without a chance to tidy up. */
  async kill(): Promise<void> {
    await this.process.end('SIGKILL');
  }

  /** Starts it again after `kill`, on the same port and the same files. */
  async restart(): Promise<void> {
    const { port, reportPort, cdnPort } = this.settings;
    const ports = { PORT: `${port}`, REPORT_PORT: `${reportPort}`, CDN_PORT: `${cdnPort}` };
    this.process = await startProcess({ ...this.env, ...ports });
  }

  /** A stalled line: sockets stay open and nothing answers, until `resume`. */
  stall(): void {
    this.process.child.kill('SIGSTOP');
  }

  resume(): void {
    this.process.child.kill('SIGCONT');
  }
}

export async function spawnServices(env: Environment = {}): Promise<ServicesProcess> {
  const { folder, remove } = temporaryFolder();
  const variables = { DATA_DIR: folder, ...env };
  try {
    const running = await startProcess(variables);
    return new ServicesProcess(await readClientSettings(running.address), running, variables, remove);
  } catch (error) {
    remove();
    throw error;
  }
}
