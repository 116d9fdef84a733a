import { isPublished, kindOf } from '../file-kinds';
import { Unconvertible, type Reporter } from '../job';
import type { Output } from '../output';
import type { ZipEntry, ZipReader } from '../zip-reader';

/** A deck's pictures, sounds and films: each is published once, and only as what it really is. */
export class Media {
  private readonly addresses = new Map<string, string | undefined>();
  private count = 0;

  constructor(
    private readonly archive: ZipReader,
    private readonly output: Output,
    private readonly reporter: Reporter,
  ) {}

  /** Nothing for what can't be shown: the slide goes without it. */
  async addressOf(part: string): Promise<string | undefined> {
    const entry = this.archive.find(part);
    if (entry && !this.addresses.has(part)) this.addresses.set(part, await this.tryToPublish(entry));
    return this.addresses.get(part);
  }

  /** A picture that we made. */
  add(png: Buffer): string {
    return this.output.put(this.nextName('png'), png);
  }

  private async tryToPublish(entry: ZipEntry): Promise<string | undefined> {
    try {
      return await this.publish(entry);
    } catch (error) {
      // A damaged picture is the deck's fault; a limit or a failing disk ends the conversion.
      if (error instanceof Unconvertible || (error as NodeJS.ErrnoException).syscall) throw error;
      const ending = /\.\w{1,5}$/.exec(entry.name)?.[0].toLowerCase() ?? 'nameless';
      this.reporter.advise(
        `A deck holds a ${ending} file that browsers can't safely show or play. It is left out.`,
      );
      return undefined;
    }
  }

  private async publish(entry: ZipEntry): Promise<string> {
    const kind = kindOf(this.archive.head(entry));
    if (isPublished(kind)) return this.output.copy(this.nextName(kind), this.archive, entry);
    const { toPng } = await import('./bitmaps');
    return this.add(await toPng(kind, () => this.archive.read(entry)));
  }

  private nextName(ending: string): string {
    return `media/${++this.count}.${ending}`;
  }
}
