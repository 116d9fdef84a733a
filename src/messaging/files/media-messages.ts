/*
 * Turns a file into a message that carries its media id, and a media id back into the file's
 * bytes. An upload is checked, read and hashed, an image is measured too, and a queued task then
 * moves the bytes; digest and size make up the id together with the unit and zone from the
 * service. A download goes the other way, from the parsed id to a queued task. Both hand the
 * login's credentials to the shared task manager just before they queue.
 */
import { DownloadMediaError, UploadMediaError } from '../foundation/error-codes';
import { RtmFailureError, RtmInvalidStateError } from '../foundation/errors';
import type { Logger } from '../foundation/logger';
import type { CurrentLogin } from '../session/current-login';
import type { MediaMessage } from '../session/messages';
import { type Bytes, bytesToHex, hexToBytes, sha256Digest } from './bytes';
import type { TransferHandler } from './chunk-manager';
import { FileIndex } from './file-index';
import { mediaIdOf, readMediaId } from './media-id';
import { MediaTaskManager } from './media-task-manager';
import { checkUpload, fillImageSizes, type UploadParams } from './upload-params';
import type { UploadIndex } from './upload-task';

/** From a file to a message that names it, and back. */
export class MediaMessages {
  private readonly mediaTaskManager: MediaTaskManager;

  constructor(
    private readonly login: CurrentLogin,
    logger: Logger,
  ) {
    const tasks = new MediaTaskManager(logger);
    this.mediaTaskManager = tasks;
    login
      .on('connectionStateChanged', (state) => tasks.emit('connectionStateChanged', state))
      // A logout changes the state only after its goodbye; by then the chunk servers refuse this login.
      .on('sessionEnded', () => tasks.cancelTasks());
  }

  async createMediaMessageByUploading(
    file: Blob,
    params: UploadParams = {},
    handler: TransferHandler = {},
  ): Promise<MediaMessage> {
    const { messageType, fileName, description, thumbnail } = checkUpload(file, params);
    const { size } = file;
    const content = await read(file);
    // Called twice: here it refuses an upload before any measuring, and below it yields the
    // session whose credentials the task gets.
    const requireConnected = () =>
      this.login.requireConnected(UploadMediaError.UPLOAD_MEDIA_ERR_NOT_LOGGED_IN);
    requireConnected();
    // Stays undefined for a plain file, which leaves the sizes out of the id and picks the FILE
    // message below.
    const sizes = messageType === 'IMAGE' ? await fillImageSizes(params, file) : undefined;
    // Measuring takes its time, and a logout meanwhile would leave the task waiting.
    this.mediaTaskManager.setAuthInfo(requireConnected().authInfo);
    const index = this.uploadIndex(content.hash, size);
    const { retUnit: unit, zone } = await this.mediaTaskManager.addUploadTask(content, index, handler);
    // Height goes before width: an image of 640 by 480 with zone 1, unit 32 and 1000 bytes gets an
    // id ending in `1z32z1000z480z640`.
    const mediaId = mediaIdOf({ hashHexStr: bytesToHex(content.hash), zone, unit, size }, sizes);
    const about = { fileName, size, description };
    if (!sizes) return { ...about, mediaId, thumbnail, messageType: 'FILE' };
    const { height, width, ...ofThumbnail } = sizes;
    return { height, width, ...about, thumbnail, messageType: 'IMAGE', ...ofThumbnail, mediaId };
  }

  async downloadMedia(mediaId: string, handler: TransferHandler = {}): Promise<Blob> {
    // Parsed before the connection is looked at, so a malformed id is refused as an invalid
    // argument even when logged out.
    const file = readMediaId(mediaId);
    if (this.login.connectionState !== 'CONNECTED')
      throw new RtmInvalidStateError(
        'The client is not logged in, cannot download',
        DownloadMediaError.DOWNLOAD_MEDIA_ERR_NOT_LOGGED_IN,
      );
    this.mediaTaskManager.setAuthInfo(this.login.getSession().authInfo);
    const { hashHexStr, ...place } = file;
    // A function, since the task asks again in each run.
    const fetcher = () =>
      this.fileIndex().requestFileDownloadIndexGet({ ...place, hash: hexToBytes(hashHexStr) });
    return this.mediaTaskManager.addDownloadTask(file, fetcher, handler);
  }

  private uploadIndex(hash: Bytes, size: number): UploadIndex {
    return {
      fetcher: () => this.fileIndex().requestFileUploadIndexGet({ hash, size }),
      setter: (unit, servers) => this.fileIndex().requestFileUploadIndexSet({ hash, unit, servers }),
    };
  }

  /**
   * Built for each request, so that a task that outlives a lost connection uses the session's
   * present line and not the one it was queued under.
   */
  private fileIndex(): FileIndex {
    return new FileIndex(this.login.getSession().line);
  }
}

/** A file on disk may have been moved or changed since it was picked. */
async function read(blob: Blob): Promise<{ file: Bytes; hash: Bytes }> {
  try {
    const file = new Uint8Array(await blob.arrayBuffer());
    return { file, hash: await sha256Digest(file) };
  } catch (originalError) {
    throw new RtmFailureError('upload error', {
      code: UploadMediaError.UPLOAD_MEDIA_ERR_FAILURE,
      originalError,
    });
  }
}
