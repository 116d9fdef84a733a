/*
 * Runs bytes through the conversion service and shapes the resulting pages as scenes for a
 * whiteboard. The upload lives in a temporary folder for just as long as the conversion takes.
 */
import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { Running } from '../../main';
import { temporaryFolder } from '../../testing/services';
import type { ConversionRequest } from '../conversion';

/** Converts with the real converter, as after an upload. A file that fails gives its status and no scenes. */
export async function publishDeck(
  { conversions }: Pick<Running, 'conversions'>,
  bytes: Uint8Array,
  ext = 'pptx',
  options: Partial<ConversionRequest> = {},
) {
  const { folder, remove } = temporaryFolder();
  try {
    const file = path.join(folder, 'upload');
    await writeFile(file, bytes);
    // The options come last, so they can override even the type that the extension gives.
    const task = conversions.start({ file, ext, type: ext === 'pptx' ? 'dynamic' : 'static', ...options });
    const status = await conversions.finished(task.taskUuid);
    // Scene names count from "1", in page order.
    const scenes = status.progress.convertedFileList.map(
      ({ conversionFileUrl, width, height, preview }, i) => ({
        name: String(i + 1),
        ppt: { src: conversionFileUrl, width, height, previewURL: preview },
      }),
    );
    return { ...task, status, scenes };
  } finally {
    // Runs only after the task has finished or something has thrown, so the converter doesn't lose
    // its input halfway.
    remove();
  }
}
