import {
  callbackUrl,
  finishedProgress,
  scenesOf,
  StorageVendor,
  type CallbackBody,
  type CallbackReply,
  type CoursewareRecord,
  type StsTokenResult,
} from '../../../src/wire/resources';
import { ReplyCode } from '../../../src/wire/rest';
import { isDiskFull } from '../../data-folder';
import type { Host } from '../../host';
import { Refusal } from '../../http';
import type { Conversions } from '../conversion';
import { GRANT_SECONDS, type Storage } from '../storage';
import { Catalogue, type Upload } from './catalogue';
import { contentTypeOf, faultOf } from './content-check';

/** What somebody says he is going to upload. */
export type Announcement = Omit<Upload, 'state' | 'key' | 'updateTime' | 'task' | 'taskProgress'>;

/** How a client names the upload that it wants listed. */
export interface Claim extends Pick<CoursewareRecord, 'resourceUuid' | 'resourceName' | 'url' | 'taskUuid'> {
  room: string;
}

const unfit = (why: string): Refusal => new Refusal(ReplyCode.malformed, why);

/** The cloud disks of all rooms. Who may use them is the routes' business. */
export class Resources {
  private readonly catalogue: Catalogue;

  constructor(
    private readonly host: Host,
    private readonly storage: Storage,
    private readonly conversions: Conversions,
  ) {
    this.catalogue = new Catalogue(host);
  }

  /**
   * The same file may be uploaded again. The list has the latest, but the earlier ones stay until the
   * resource is deleted: the board names them by their addresses.
   */
  list(room: string, user?: string): CoursewareRecord[] {
    const listed = this.catalogue.of(room).filter((u) => u.state === 'listed' && (user ?? u.user) === u.user);
    const latest = new Map(listed.map((upload) => [upload.resourceUuid, upload]));
    return listed.filter((u) => latest.get(u.resourceUuid) === u).map((u) => this.recordOf(u));
  }

  listedAt(url: string): Upload | undefined {
    return this.catalogue
      .all()
      .find(({ state, key }) => state === 'listed' && this.storage.urlOf(key) === url);
  }

  permit(announced: Announcement, appId: string): StsTokenResult {
    const { room, resourceUuid, ext, size } = announced;
    const { maxUploadMb, storageVendor: vendor } = this.host.settings;
    if (size === 0) throw unfit('The file is empty');
    if (size > maxUploadMb * 2 ** 20) throw unfit(`The file is too large: the limit is ${maxUploadMb} MB`);

    const callbackHost = this.storage.origin;
    const { key, token, preSignedUrl, oss } = this.storage.permit({
      maxBytes: size,
      contentType: contentTypeOf(ext),
      callback: {
        url: callbackUrl(callbackHost, appId, room),
        answer: ({ sign }) => this.arrived(room, sign),
      },
    });
    this.catalogue.put({ ...announced, key, state: 'permitted', updateTime: this.host.now() });
    return {
      vendor,
      ...(vendor === StorageVendor.oss ? oss : { preSignedUrl }),
      callbackHost,
      callbackBody: JSON.stringify({ resourceUuid, size, sign: token } satisfies CallbackBody),
      callbackContentType: 'application/json',
    };
  }

  /** The callback. Told twice, it answers the same. */
  async arrived(room: string, token: unknown): Promise<CallbackReply> {
    const key = this.storage.keyOf(token);
    const find = () => {
      const upload = this.catalogue.of(room).find((u) => u.key === key);
      if (!upload) throw new Refusal(ReplyCode.badToken, 'The permission to upload is wrong or has expired');
      return upload;
    };
    if (find().state === 'permitted') await this.check(find());
    // While it was checked, it may have been deleted or accepted.
    const upload = find().state === 'permitted' ? this.accept(find()) : find();
    const { resourceName, ext, size, updateTime, task } = upload;
    return { ...task, resourceName, ext, size, updateTime, url: this.storage.urlOf(upload.key) };
  }

  /** Lists a converted document. Address, task and pages are those that the service knows itself. */
  record({ room, resourceUuid, resourceName, url, taskUuid }: Claim): CoursewareRecord {
    const upload = this.catalogue
      .of(room)
      .find(
        (u) =>
          u.resourceUuid === resourceUuid && u.state !== 'permitted' && this.storage.urlOf(u.key) === url,
      );
    if (!upload || upload.task?.taskUuid !== taskUuid)
      throw new Refusal(ReplyCode.notAllowed, 'No such file was uploaded to this room');
    const status = taskUuid === undefined ? undefined : this.conversions.status(taskUuid);
    if (upload.task && status?.status !== 'finished')
      throw unfit(status?.reason || 'The file is not converted yet');
    const taskProgress = status && finishedProgress(scenesOf(status.progress));
    const updateTime = this.host.now();
    return this.recordOf(
      this.catalogue.put({ ...upload, state: 'listed', resourceName, taskProgress, updateTime }),
    );
  }

  /** Ids that aren't there are no fault: a board also lists what the host page has brought. */
  async remove(room: string, resourceUuids: unknown[]): Promise<void> {
    const meant = this.catalogue.of(room).filter(({ resourceUuid }) => resourceUuids.includes(resourceUuid));
    await Promise.all(meant.map((upload) => this.discard(upload)));
  }

  /** Deletes what was begun and never listed. */
  async tidy(): Promise<void> {
    const oldest = this.host.now() - GRANT_SECONDS * 1000;
    const left = this.catalogue
      .all()
      .filter(({ state, updateTime }) => state !== 'listed' && updateTime < oldest);
    await Promise.all(left.map((upload) => this.discard(upload)));
  }

  private async check(upload: Upload): Promise<void> {
    if (!this.storage.typeOf(upload.key)) throw unfit('The file has not arrived');
    const fault = await faultOf(this.storage.fileOf(upload.key), upload);
    if (!fault) return;
    await this.discard(upload);
    throw unfit(fault);
  }

  private accept(upload: Upload): Upload {
    const { key, ext, conversion } = upload;
    const updateTime = this.host.now();
    if (!conversion) return this.catalogue.put({ ...upload, state: 'listed', updateTime });
    const task = this.conversions.start({
      ...conversion,
      file: this.storage.fileOf(key),
      ext: ext.toLowerCase(),
    });
    // The task stays for a while: the client has yet to read why it failed.
    this.conversions
      .finished(task.taskUuid)
      .then(({ status }) => (status === 'failed' ? this.storage.remove(key) : undefined))
      .catch((error: unknown) => this.host.log("a failed upload can't be deleted", error));
    return this.catalogue.put({ ...upload, state: 'converting', task, updateTime });
  }

  /** Out of the list at once, out of the catalogue last: after a crash in between, `tidy` finishes it. */
  private async discard(upload: Upload): Promise<void> {
    try {
      this.catalogue.put({ ...upload, state: 'permitted', updateTime: 0 });
    } catch (error) {
      // Deleting is what makes room again.
      if (!isDiskFull(error)) throw error;
    }
    await Promise.all([
      this.storage.remove(upload.key),
      upload.task && this.conversions.remove(upload.task.taskUuid),
    ]);
    this.catalogue.delete(upload);
  }

  private recordOf(upload: Upload): CoursewareRecord {
    const { resourceUuid, resourceName, ext, size, updateTime, task, taskProgress } = upload;
    const url = this.storage.urlOf(upload.key);
    const converted = task && { ...task, taskProgress, scenes: taskProgress?.convertedFileList };
    return { resourceUuid, resourceName, ext, size, url, updateTime, ...converted, convert: Boolean(task) };
  }
}
