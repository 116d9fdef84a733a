import { createHash } from 'node:crypto';
import { open, rm } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { invalid, tooLarge } from './failure';

export interface Received {
  file: string;
  size: number;
  /** The MD5 of the content, in quotes. */
  etag: string;
}

/**
 * The chunks of a body. `spend` is told each one's size, and says whether it is allowed. A refusal leaves the
 * request open: it has to be answered.
 */
export async function* chunksOf(request: IncomingMessage, spend: (bytes: number) => boolean) {
  for await (const chunk of request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    if (!spend(chunk.length)) throw tooLarge();
    yield chunk;
  }
}

/** Writes chunk by chunk, so that no more than one is in memory. After a failure there is no file. */
export async function receive(
  chunks: AsyncIterable<Buffer>,
  file: string,
  contentMd5?: string,
): Promise<Received> {
  const md5 = createHash('md5');
  const handle = await open(file, 'wx');
  let size = 0;
  try {
    for await (const chunk of chunks) {
      md5.update(chunk);
      size += chunk.length;
      await handle.writeFile(chunk);
    }
    await handle.sync();
    const digest = md5.digest();
    if (contentMd5 && contentMd5 !== digest.toString('base64'))
      throw invalid('The file was damaged on its way');
    return { file, size, etag: `"${digest.toString('hex').toUpperCase()}"` };
  } catch (error) {
    await rm(file, { force: true });
    throw error;
  } finally {
    await handle.close();
  }
}
