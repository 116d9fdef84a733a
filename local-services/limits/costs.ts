import { Allowances } from './allowance';

/**
 * All prices are in bytes: what the services read, keep, make or send, or what else takes them as long.
 *
 * The dearest honest use is a hall of 1,000 whose students answer a poll: each answer sends all of them to
 * everybody, 45 MB. Whoever goes on at full speed takes a tenth of what one process can do.
 */
const RATE = { atOnce: 200_000_000, perSecond: 10_000_000 };

/** What one process can do in a millisecond. */
const MILLISECOND = 100_000;

/** To take a request or a frame, to look up the rights to it, and to answer. */
const REQUEST = 50_000;
const FRAME = 5000;

/**
 * Who is in debt is refused by the media gateway. Who goes on until it is this long loses his socket, or what he sends,
 * and gets none before he has paid.
 */
export const MAX_DEBT_MS = 1000;

/** To open somebody a line of media, which has keys of its own, or his whiteboard, or a new class. */
const OPENING = 1_000_000;

/**
 * That a class is small makes the line of a page no wider, and its work no less. So fewer receivers cost as much
 * as these, and each gets a megabyte of one member at once, then 50 kB a second.
 */
const FEWEST_RECEIVERS = 200;

/**
 * What is written to a board stays on the disk, and everybody who comes has to read and run it. A pen writes
 * a hundred frames a second, and may use half of its owner's income.
 */
const TIMES_KEPT = 100;

/** A page without a pen still writes which tool and view it has: a few times a minute. */
const WITHOUT_PEN = 500_000;

/** Whoever may be made to pay. One for each request, or for each connection that has logged in. */
export class Payer {
  /** A teacher or assistant: what he says to the class is meant for everybody, and he pays for one listener. */
  speaksForClass = false;

  constructor(
    readonly user: string,
    private readonly accounts: Allowances,
  ) {}

  /** Ms until he has paid for all that was done for him. */
  get debt(): number {
    return this.accounts.of(this.user).borrow(0);
  }

  pay(bytes: number): void {
    this.accounts.of(this.user).borrow(bytes);
  }

  payForRequest(bytes: number): void {
    this.pay(REQUEST + bytes);
  }

  payForFrame(bytes: number, times = 1): void {
    this.pay((FRAME + bytes) * times);
  }

  payForOpening(times = 1): void {
    this.pay(OPENING * times);
  }
}

/**
 * Each user has one account, however many connections, and one for his picture and sound. He pays afterwards, for
 * what his request really cost: nothing that was accepted is lost, and who is in debt is refused, or read more
 * slowly, until he has paid.
 */
export class Costs {
  private readonly accounts = new Allowances(RATE);
  private readonly mediaAccounts = new Allowances(RATE);
  private payer: Payer | null = null;

  payerNamed(user: string): Payer {
    return new Payer(user, this.accounts);
  }

  /** For the picture and sound that he sends: nothing else that he owes cuts his camera. */
  mediaPayerNamed(user: string): Payer {
    return new Payer(user, this.mediaAccounts);
  }

  /** Whatever `work` has the services send is at this payer's expense, or at nobody's. */
  charge<T>(payer: Payer | null, work: () => T): T {
    const before = this.payer;
    this.payer = payer;
    try {
      return work();
    } finally {
      this.payer = before;
    }
  }

  /** The same for a request or a large frame, which also pays for the time of its work. What it sends has prices of its own. */
  serve<T>(payer: Payer | null, work: () => T): T {
    const [begin, before] = [performance.now(), process.cpuUsage()];
    try {
      return this.charge(payer, work);
    } finally {
      const { user, system } = process.cpuUsage(before);
      // The processor's time is that of all threads: no more of it than has passed was his.
      payer?.pay(Math.min((user + system) / 1000, performance.now() - begin) * MILLISECOND);
    }
  }

  /** For work that is done later: who pays now pays for it then. */
  deferred<T>(work: () => T): () => T {
    const { payer } = this;
    return () => this.charge(payer, work);
  }

  /** Who pays now is staff of the class that he acts in. */
  trustPayer(): void {
    if (this.payer) this.payer.speaksForClass = true;
  }

  /** A frame to each of them, from one member to others. */
  sent(bytes: number, receivers: number): void {
    if (receivers) this.payer?.pay(FRAME * receivers + bytes * Math.max(receivers, FEWEST_RECEIVERS));
  }

  /** What the service tells one page: his own, or another's. */
  toldOne(user: string, bytes: number): void {
    if (user === this.payer?.user) this.payer.pay(bytes);
    else this.told(bytes, 1);
  }

  /** What the service tells the pages of a class: each takes it up and draws it. */
  told(bytes: number, listeners: number): void {
    if (this.payer?.speaksForClass) this.payer.payForFrame(bytes);
    else this.payer?.payForFrame(bytes, Math.max(listeners, FEWEST_RECEIVERS));
  }

  /** A class was made: it stays for an hour, its whiteboard for good. */
  classOpened(): void {
    this.payer?.payForOpening();
  }

  /** A frame of a whiteboard. `hasPen`: its author was given the right to write. */
  written(bytes: number, readers: number, hasPen: boolean): void {
    if (this.payer?.speaksForClass) return this.payer.pay(bytes);
    this.payer?.pay(hasPen ? bytes * TIMES_KEPT : WITHOUT_PEN + bytes * readers);
  }
}
