import { posix } from 'node:path';
import type { Limits } from './job';
import { parseXml, type Tag } from './xml';
import { ZipReader } from './zip-reader';

/** A slide full of hand-drawn outlines has a few megabytes. */
const MAX_XML_BYTES = 30_000_000;

export interface Relation {
  id: string;
  /** The last word of its type: "image", "slideLayout". */
  type: string;
  /** The name of the part that it leads to. */
  target: string;
}

export const relationsPartOf = (part: string) =>
  posix.join(posix.dirname(part), '_rels', `${posix.basename(part)}.rels`);

function decoded(target: string): string {
  try {
    return decodeURIComponent(target);
  } catch {
    return target;
  }
}

/** A .pptx or .docx: an archive of parts that lead to each other. */
export class OfficeFile {
  readonly archive: ZipReader;
  private readonly known = new Map<string, Relation[]>();

  constructor(file: string, limits: Limits) {
    this.archive = new ZipReader(file, limits);
  }

  /** The presentation, or the document. */
  get mainPart(): string | undefined {
    return this.related('', 'officeDocument');
  }

  /** Read anew each time; nothing when it is missing or not sound. */
  xml(part: string | undefined): Tag | undefined {
    const entry = part === undefined ? undefined : this.archive.find(part);
    if (!entry || entry.size > MAX_XML_BYTES) return undefined;
    try {
      return parseXml(this.archive.read(entry));
    } catch {
      return undefined;
    }
  }

  /** Only those that lead to a part of this file: nobody ever learns of an outside address. */
  relations(part: string): Relation[] {
    if (!this.known.has(part)) {
      const listed = this.xml(relationsPartOf(part))?.children ?? [];
      this.known.set(
        part,
        listed.flatMap((tag) => this.relationOf(part, tag) ?? []),
      );
    }
    return this.known.get(part)!;
  }

  related(part: string | undefined, type: string): string | undefined {
    return part === undefined ? undefined : this.relations(part).find((r) => r.type === type)?.target;
  }

  target(part: string, id: string | undefined): string | undefined {
    return this.relations(part).find((relation) => relation.id === id)?.target;
  }

  private relationOf(part: string, { attributes }: Tag): Relation | undefined {
    const { Id: id, Type: type = '', Target: target = '', TargetMode: mode } = attributes;
    if (!id || mode === 'External') return undefined;
    const name = posix.resolve('/', posix.dirname(part), target.replaceAll('\\', '/')).slice(1);
    const entry = this.archive.find(name) ?? this.archive.find(decoded(name));
    return entry && { id, type: posix.basename(type), target: entry.name };
  }
}
