import { kindOf } from './file-kinds';
import type { OfficeFile } from './office-file';
import type { Tag } from './xml';
import type { ZipEntry } from './zip-reader';
import { ZipWriter } from './zip-writer';

/** Embedded documents and macros, sounds and films, and drawings that may name other files. */
const UNWANTED = /^(zip|compound|pdf|svg|mp3|aac|m4a|wav|ogg|flac|mp4|webm)$/;

const MARKUP = /^[^!-~]*</;

/** Without what leads out of the file. */
export function innerRelations(file: OfficeFile, listPart: string): Tag | undefined {
  const list = file.xml(listPart);
  list?.remove(({ attributes }) => {
    const { TargetMode: mode = 'Internal', Target: target = '' } = attributes;
    return mode !== 'Internal' || /^\s*([a-z][\w+.-]*:|[/\\]{2})/i.test(target);
  });
  return list;
}

function contentOf(file: OfficeFile, entry: ZipEntry): Buffer | string | undefined {
  if (/\.rels$/i.test(entry.name)) return innerRelations(file, entry.name)?.toString();
  try {
    const head = file.archive.head(entry);
    if (UNWANTED.test(kindOf(head) ?? '')) return undefined;
    // XML that we refuse keeps the office program busy for ever.
    if (MARKUP.test(head.toString('latin1')) && !file.xml(entry.name)) return undefined;
    return file.archive.read(entry);
  } catch {
    return undefined;
  }
}

/** A copy for the office program with only what a page shows. `changed` adds parts, or replaces them. */
export function writeSafeCopy(file: OfficeFile, target: string, changed = new Map<string, string>()): void {
  const copy = new ZipWriter(target);
  for (const [name, content] of changed) copy.add(name, Buffer.from(content));
  const replaced = new Set([...changed.keys()].map((name) => file.archive.find(name)));
  for (const entry of file.archive.entries) {
    const content = replaced.has(entry) ? undefined : contentOf(file, entry);
    if (content) copy.add(entry.name, typeof content === 'string' ? Buffer.from(content) : content);
  }
  copy.close();
}
