/** Ms after which steps that wait are forgotten. A slide has come or failed by then, if any screen shows it. */
const PATIENCE_MS = 20_000;

interface Host {
  /** Whatever names the page that is shown. */
  getPage(): string | undefined;
  /** False, and nothing is done, while the page's slide isn't drawn. */
  tryStep(delta: number): boolean;
}

/**
 * Steps that were asked for before their slide was there. Only the slide knows whether a step is an effect
 * or a page turn, so they wait for it, and are taken in their order.
 */
export class StepQueue {
  private deltas: number[] = [];
  private page: string | undefined;
  private since = 0;

  constructor(private readonly host: Host) {}

  /** Takes the step at once when it can. Throws what the step throws. */
  add(delta: number): void {
    this.dropStale();
    this.deltas.push(delta);
    this.run();
  }

  resume(): void {
    this.dropStale();
    this.run();
  }

  /** A step that throws takes those behind it along. */
  private run(): void {
    const deltas = this.deltas.splice(0);
    while (deltas.length && this.host.tryStep(deltas[0]!)) deltas.shift();
    this.deltas = deltas;
    this.page = this.host.getPage();
    this.since = performance.now();
  }

  /** The steps weren't meant for a page that was reached in another way. */
  private dropStale(): void {
    if (this.page !== this.host.getPage() || performance.now() - this.since > PATIENCE_MS) this.deltas = [];
  }
}
