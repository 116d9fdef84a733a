import { EventEmitter } from 'node:events';
import { currentPage, inPage, type Page, wake } from './clock';

/** What can become of a request. */
type Fate = 'fails' | 'hangs' | 'isLate';

export interface Fates extends Record<Fate, number> {
  /** Of the requests these shares fail, are never answered or come late, from 0 to 1. */
  fails: number;
  hangs: number;
  isLate: number;
  /** Of the messages of the service; each comes on two sockets. */
  lost: number;
}

export const GOOD: Fates = { fails: 0, hangs: 0, isLate: 0, lost: 0 };
const BAD: Fates = { fails: 0.1, hangs: 0.05, isLate: 0.1, lost: 0.3 };
/** The services' days: most are somewhat bad, on some nothing answers. */
export const WEATHER: Fates[] = [GOOD, BAD, BAD, { ...BAD, fails: 1 }, { ...BAD, hangs: 1 }];

export interface Reply {
  status: number;
  body: string;
}

/** What stands at the other end. */
export interface Services {
  answer(url: URL, init: RequestInit): Promise<Reply>;
  accept(path: string, socket: ServiceSocket): void;
}

export interface LineOptions {
  services: Services;
  random: () => number;
  /** Of the user at this end. */
  headers: Record<string, string>;
  /** A fate for this one request, by its method and path; without one chance decides. */
  stage?: (request: string) => Fate | undefined;
}

/** The way of one page to the services, with all that can happen to it. */
export class Line implements Page {
  isGone = false;
  isAsleep = false;
  fates = GOOD;
  /** When what was asked, and when that was over. */
  readonly asked: { path: string; at: number; end?: number }[] = [];
  private isUp = true;
  private readonly held: (() => void)[] = [];
  private readonly sockets = new Set<PageSocket>();

  constructor(readonly options: LineOptions) {}

  static get current(): Line {
    const page = currentPage();
    if (page instanceof Line) return page;
    throw new Error('no page is running');
  }

  chance(share: number): boolean {
    return this.options.random() < share;
  }

  /** Nothing gets through for `ms`. What is on its way comes afterwards, unless its socket was given up. */
  cut(ms: number): void {
    if (!this.isUp) return;
    this.isUp = false;
    // The computer itself may see that its network is gone, and closes what was open.
    if (this.chance(0.3)) for (const socket of this.sockets) socket.break();
    setTimeout(() => this.mend(), ms);
  }

  /** The computer is closed for `ms`, or for as long as a cut that it was in. */
  sleep(ms: number): void {
    this.isAsleep = true;
    this.cut(ms);
  }

  mend(): void {
    if (this.isAsleep) wake(this);
    this.isUp = true;
    for (const task of this.held.splice(0)) task();
  }

  /** The tab is closed. */
  vanish(): void {
    this.isGone = true;
    for (const socket of this.sockets) socket.break();
  }

  delay(): number {
    return 5 + this.options.random() * (this.chance(0.05) ? 1500 : 40);
  }

  pass(task: () => void): void {
    if (this.isUp) task();
    else this.held.push(task);
  }

  keep(socket: PageSocket): void {
    this.sockets.add(socket);
  }

  drop(socket: PageSocket): void {
    this.sockets.delete(socket);
  }

  async fetch(address: string, init: RequestInit = {}): Promise<Response> {
    const url = new URL(address);
    const note: Line['asked'][number] = { path: `${init.method ?? 'GET'} ${url.pathname}`, at: Date.now() };
    this.asked.push(note);
    try {
      const { status, body } = await Promise.race([this.exchange(url, init), aborted(init.signal)]);
      return new Response(body, { status });
    } finally {
      note.end = Date.now();
    }
  }

  private async exchange(url: URL, init: RequestInit): Promise<Reply> {
    const { services, headers, stage, random } = this.options;
    const staged = stage?.(`${init.method ?? 'GET'} ${url.pathname}`);
    const meets = (fate: Fate): boolean => staged === fate || this.chance(this.fates[fate]);
    await this.travel();
    if (meets('hangs')) return new Promise(() => {});
    if (meets('isLate')) await sleep(random() * 15_000);
    if (meets('fails')) return { status: 502, body: '<h1>Bad gateway</h1>' };
    // Some clients are shared by all pages of this process, and speak for whoever came last.
    const sent = init.headers as Record<string, string>;
    const isOwn = sent?.['x-orvana-uid'] === headers['x-orvana-uid'];
    const reply = await services.answer(url, { ...init, headers: isOwn ? sent : { ...sent, ...headers } });
    if (meets('isLate')) await sleep(random() * 15_000);
    await this.travel();
    if (meets('fails')) throw new TypeError('Failed to fetch');
    return reply;
  }

  private async travel(): Promise<void> {
    await sleep(this.delay());
    await new Promise<void>((resolve) => this.pass(resolve));
  }
}

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

const aborted = (signal: AbortSignal | null | undefined): Promise<never> =>
  new Promise((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason as Error)));

/** One direction of a socket: all arrives, late perhaps, and in order. */
class Way {
  private last = 0;

  constructor(private readonly line: Line) {}

  carry(task: () => void): void {
    this.last = Math.max(this.last, Date.now() + this.line.delay());
    // Not a timer of the page: what it has sent travels on without it.
    inPage(undefined, () => setTimeout(() => this.line.pass(task), this.last - Date.now()));
  }
}

/** In place of a page's WebSocket. */
export class PageSocket extends EventTarget {
  readonly OPEN = 1;
  readyState = 0;
  binaryType = '';
  readonly line = Line.current;
  private readonly up = new Way(this.line);
  private readonly service = new ServiceSocket(this);

  constructor(address: string) {
    super();
    this.line.keep(this);
    const { services } = this.line.options;
    this.up.carry(() => {
      if (this.readyState > 1) return;
      services.accept(new URL(address).pathname, this.service);
      this.service.open();
    });
  }

  send(data: Uint8Array): void {
    const copy = Buffer.from(data);
    this.up.carry(() => this.service.take(copy));
  }

  close(): void {
    if (this.readyState > 1) return;
    this.readyState = 2;
    this.up.carry(() => this.service.end());
  }

  /** This end is closed for good; the other one doesn't hear of it before it misses the answers. */
  break(): void {
    this.finish();
    if (this.line.isGone) this.up.carry(() => this.service.end());
  }

  finish(): void {
    if (this.readyState === 3) return;
    this.readyState = 3;
    this.line.drop(this);
    this.tell(new Event('close'));
  }

  tell(event: Event): void {
    if (!this.line.isGone) inPage(this.line, () => this.dispatchEvent(event));
  }
}

/** The same socket as the services have it. */
class ServiceSocket extends EventEmitter {
  readonly OPEN = 1;
  readyState = 1;
  readonly bufferedAmount = 0;
  /** Where the services set how long a frame may be. */
  readonly _receiver = {};
  private readonly down: Way;

  constructor(private readonly page: PageSocket) {
    super();
    this.down = new Way(page.line);
  }

  open(): void {
    this.down.carry(() => {
      if (this.page.readyState) return;
      this.page.readyState = 1;
      this.page.tell(new Event('open'));
    });
  }

  take(data: Buffer): void {
    if (this.readyState === 1) this.emit('message', data, true);
    else this.down.carry(() => this.page.finish());
  }

  send(data: Uint8Array): void {
    const { line } = this.page;
    const isNumbered = Buffer.from(data).includes('"sequence"');
    if (isNumbered && line.chance(line.fates.lost)) return;
    const copy = new Uint8Array(data).buffer;
    this.down.carry(() => {
      if (this.page.readyState === 1) this.page.tell(new MessageEvent('message', { data: copy }));
    });
  }

  /** The services keep what comes meanwhile. */
  pause(): void {}
  resume(): void {}

  close(): void {
    this.end();
  }

  terminate(): void {
    this.end();
  }

  end(): void {
    if (this.readyState === 3) return;
    this.readyState = 3;
    this.emit('close');
    this.down.carry(() => this.page.finish());
  }
}
