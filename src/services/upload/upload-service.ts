/*
 * Takes a file from the request for credentials to its record in the cloud disk. The vendor named
 * in the credentials picks a `Send` function, and both vendors then meet in `upload`, which
 * reports progress, waits for storage and callback, and goes on to `convert` for documents. One
 * abort controller serves all uploads under way; each keeps the signal it began with, so a cancel
 * ends them together and leaves later ones untouched. Success is reported only after the last step
 * that can fail.
 */
import { createOssClient, type OssClient } from '../../base/oss-client';
import { EduLogger } from '../../session-core/logging/logger';
import { createPPTTask, type PPTKind } from '../../whiteboard/conversion';
import {
  callbackUrl,
  finishedProgress,
  StorageVendor,
  type CallbackBody,
  type CallbackReply,
  type ConversionOptions,
  type CoursewareRecord,
  type OssCredentials,
  type StsTokenResult,
} from '../../wire/resources';
import { hosts } from '../../wire/settings';
import { callbackData, unlessAborted, uploadCancelled } from './failures';
import { getImageSize, measureImage, type ImageSize } from './image-size';
import { putInParts } from './multipart';
import { postCallback, putFile } from './presigned-put';
import { ResourcesApi } from './resources-api';

export interface UploadProgress {
  phase: 'finish';
  /** From 0 to 1: first of the sending, then once more of the conversion. */
  progress: number;
  /** It tells of the conversion. */
  isTransFile?: boolean;
  /** With `progress` 1, the upload has succeeded. */
  isLastProgress?: boolean;
}

export interface UploadRequest {
  file: File;
  fileSize: number;
  ext: string;
  resourceName: string;
  resourceUuid: string;
  converting: boolean;
  kind: PPTKind;
  onProgress(progress: UploadProgress): void;
  roomUuid: string;
  userUuid: string;
}

export enum UploadStep {
  Uploading = 0,
  Converting = 1,
}

export interface UploadCallbackData extends CallbackReply {
  /** Where the file lies. */
  ossURL: string;
}

interface CallbackOptions {
  callbackBody: string;
  contentType: string;
  roomUuid: string;
  appId: string;
  callbackHost: string;
}

interface ImageInfo extends ImageSize {
  file: File;
  coordinateX: number;
  coordinateY: number;
}

/** One upload under way. After its cancel it reports nothing more. */
interface Upload {
  request: UploadRequest;
  signal: AbortSignal;
  report(progress: number, marks?: Pick<UploadProgress, 'isTransFile' | 'isLastProgress'>): void;
}

/** A vendor's way to store the file and have the service told. */
type Send = (onProgress: (fraction: number) => void, options: CallbackOptions) => Promise<UploadCallbackData>;

/** The last byte has left, but the service may still refuse the file. */
const ALL_SENT = 0.99;

/**
 * Only the exact extension `pptx` asks for a dynamic conversion; `ppt`, `docx` and `pdf` get a
 * static one.
 */
const conversionOf = (ext: string): ConversionOptions => ({
  type: ext === 'pptx' ? 'dynamic' : 'static',
  preview: false,
  scale: 1.2,
  outputFormat: 'png',
});

const callbackUrlOf = ({ callbackHost, appId, roomUuid }: CallbackOptions): string =>
  callbackUrl(callbackHost, appId, roomUuid);

/**
 * A file's way into the cloud disk:
 *
 *     credentials → storage (vendor 1 or 2) → callback ──────────────────────→ listed
 *                                                └─ a document: conversion → record ─┘
 */
export class UploadService extends ResourcesApi {
  /** Of the whiteboard, where documents are converted. */
  region = 'cn-hz';
  /** Of the latest upload by vendor 2. */
  ossClient?: OssClient;
  /** Of the latest upload by vendor 1. */
  xhr?: XMLHttpRequest;
  /**
   * Replaced at each cancel, because an aborted signal stays aborted. Code that runs over several
   * steps must hold on to the signal and not read this field again.
   */
  private cancelling = new AbortController();

  /** The uploads themselves take the host that comes with their credentials. */
  get uploadCallbackPrefix(): string {
    return hosts.uploadCallback;
  }

  setRegion(region: string): void {
    this.region = region;
    EduLogger.info(`upload-service set region ${region}`);
  }

  /** Rejects with a reason that the user can read. */
  async handleUpload(request: UploadRequest): Promise<CoursewareRecord> {
    const conversion = request.converting ? conversionOf(request.ext) : undefined;
    const credentials = this.fetchStsToken({ ...request, conversion });
    // A cancel rejects here at once, while the request for credentials runs on and its answer is
    // dropped.
    const { data: sts } = await unlessAborted(this.cancelling.signal, credentials);
    if (sts.vendor === StorageVendor.presignedPut) return this.handleUploadByAWS(sts, request);
    if (sts.vendor === StorageVendor.oss) return this.handleUploadByAli(sts, request);
    throw new Error(`The service named an unknown storage vendor: ${sts.vendor}`);
  }

  handleUploadByAWS(sts: StsTokenResult, request: UploadRequest): Promise<CoursewareRecord> {
    return this.upload(sts, request, async (onProgress, options) => {
      const { preSignedUrl = '' } = sts;
      const stored = await this.addFileToAWS(request.file, onProgress, { ...options, preSignedUrl });
      EduLogger.info(request.converting ? 'upload-service [12]' : 'upload-service [1]', stored);
      return stored;
    });
  }

  async handleUploadByAli(sts: StsTokenResult, request: UploadRequest): Promise<CoursewareRecord> {
    const credentials = sts as OssCredentials;
    // `begin` has not run yet, so this wait needs the current signal itself.
    const client = await unlessAborted(this.cancelling.signal, createOssClient(credentials));
    this.ossClient = client;
    return this.upload(sts, request, async (onProgress, options) => {
      // `addFileToOss` reports a step along with the fraction; `upload` wants the fraction alone.
      const progress = (_step: UploadStep, fraction: number) => onProgress(fraction);
      const stored = await this.addFileToOss(client, credentials.ossKey, request.file, progress, options);
      if (request.converting) EduLogger.info('uploadResult', stored);
      return stored;
    });
  }

  async addFileToAWS(
    file: File,
    onProgress: (fraction: number) => void,
    options: CallbackOptions & { preSignedUrl: string },
  ): Promise<UploadCallbackData> {
    // A request object serves one upload, and `cancelFileUpload` reaches it through this field. It
    // must be set before the sending starts.
    this.xhr = new XMLHttpRequest();
    // The callback may go out only after this resolves, or the service would hear of a file that
    // the storage doesn't have.
    await putFile(this.xhr, { url: options.preSignedUrl, file, onProgress });
    const { callbackBody, contentType } = options;
    const reply = await postCallback<CallbackReply>(callbackUrlOf(options), callbackBody, contentType);
    // Here the service names the address. For the other vendor it comes from the storage request.
    return { ...reply, ossURL: reply.url };
  }

  async addFileToOss(
    client: OssClient,
    key: string,
    file: File,
    progress: ((step: UploadStep, fraction: number) => void) | undefined,
    options: CallbackOptions,
  ): Promise<UploadCallbackData> {
    try {
      const { status, reply, objectUrl } = await putInParts<CallbackReply>(client, {
        key,
        file,
        callback: {
          url: callbackUrlOf(options),
          body: options.callbackBody,
          contentType: options.contentType,
        },
        onProgress: (fraction) => progress?.(UploadStep.Uploading, fraction),
      });
      EduLogger.info('[orvana-edu-core] res >>>>> ', { status, reply });
      // There are two hurdles: the storage's status, then the code inside the callback's reply. A
      // reply that is missing altogether fails at the second, since its code isn't 0.
      if (status !== 200) throw new Error(`upload to ali oss error, status is ${status}`);
      const data = callbackData(reply);
      EduLogger.info('upload res data ', data);
      return { ...data, ossURL: objectUrl };
    } catch (error) {
      // Not the error itself: the client hangs the whole request on it, credentials included.
      EduLogger.info('error', (error as Error).message ?? (error as Error).name);
      throw error;
    }
  }

  /** In whichever step the upload is, it rejects at once. */
  cancelFileUpload(): void {
    // This comes before the requests are stopped. Aborting the XHR makes `putFile` reject with a
    // lost connection, and the first rejection wins, so in the other order a cancel could look
    // like a failure of the line.
    this.cancelling.abort(uploadCancelled());
    this.cancelling = new AbortController();
    // Only the latest client and request are stopped. Older uploads still reject through their
    // signal, though their bytes may go on flowing.
    this.ossClient?.cancel();
    this.xhr?.abort();
    EduLogger.info('cancelFileUpload click cancel');
  }

  getImageSize(image: ImageSize): ImageSize {
    return getImageSize(image);
  }

  async fetchImageInfo(file: File, x: number, y: number): Promise<ImageInfo> {
    // Width and height are those of the picture as fitted to the window, not of the file. It
    // rejects when the file can't be decoded as an image.
    return { ...(await measureImage(file)), file, coordinateX: x, coordinateY: y };
  }

  /**
   * The part that both vendors share. `send` must resolve only when the file is stored and the
   * service has accepted it, because progress 1 follows directly.
   */
  private async upload(sts: StsTokenResult, request: UploadRequest, send: Send): Promise<CoursewareRecord> {
    const upload = this.begin(request);
    const { callbackBody, callbackHost, callbackContentType: contentType } = sts;
    // Id and size are read from the body that the service will get, so the record agrees with it.
    // A body that is no JSON rejects before anything is sent.
    const { resourceUuid, size } = JSON.parse(callbackBody) as CallbackBody;
    // Without a conversion the sending is the last phase, so all its reports carry the mark, and 1
    // means success. With one, the mark is left to `convert`.
    const marks = request.converting ? {} : { isLastProgress: true };
    const options = {
      callbackBody,
      callbackHost,
      contentType,
      roomUuid: request.roomUuid,
      appId: this.appId,
    };

    // A fraction of 0.42 passes unchanged, but 1 becomes 0.99 until the callback has been
    // accepted.
    const sending = send((fraction) => upload.report(Math.min(fraction, ALL_SENT), marks), options);
    const stored = await unlessAborted(upload.signal, sending);
    upload.report(1, marks);

    const { resourceName, ext, ossURL: url, updateTime } = stored;
    const record = { resourceUuid, resourceName, ext, size, url, updateTime };
    return request.converting ? this.convert(upload, record, stored) : record;
  }

  private begin(request: UploadRequest): Upload {
    // Taken once, so that a later cancel, which swaps the controller, still reaches this upload.
    const { signal } = this.cancelling;
    return {
      request,
      signal,
      report(progress, marks) {
        // Sending may go on for a moment after a cancel, and its late events end here.
        if (!signal.aborted) request.onProgress({ phase: 'finish', progress, ...marks });
      },
    };
  }

  private async convert(
    upload: Upload,
    record: CoursewareRecord,
    stored: UploadCallbackData,
  ): Promise<CoursewareRecord> {
    // Not wrapped in `unlessAborted`, as the task is given the signal itself.
    const { uuid: taskUuid, scenes } = await this.taskOf(upload, stored).checkUtilGet();
    const { roomUuid, resourceName, ext } = upload.request;
    const { resourceUuid, url } = record;
    const { taskToken, size } = stored;
    const taskProgress = finishedProgress(scenes);
    const material = { resourceUuid, url, resourceName, ext, taskUuid, taskToken, taskProgress, size };
    // The record is written only now, when the scenes are known, and the final report waits for
    // it.
    const { data } = await unlessAborted(upload.signal, this.createMaterial({ roomUuid, ...material }));
    if (!data) throw new Error('The service did not record the converted file');
    upload.report(1, { isTransFile: true, isLastProgress: true });
    // The time is that of the record just written, in place of the one from the callback.
    return { ...record, taskUuid, scenes, taskProgress, updateTime: data.updateTime };
  }

  private taskOf({ request, signal, report }: Upload, { taskUuid, taskToken }: UploadCallbackData) {
    // The file is already stored at this point, yet without both values the conversion can't be
    // followed, so the upload fails.
    if (!taskUuid || !taskToken) throw new Error('The service started no conversion');
    const tell = (progress: number, ...logLine: unknown[]) => {
      EduLogger.info(...logLine);
      report(progress, { isTransFile: true });
    };
    return createPPTTask({
      uuid: taskUuid,
      kind: request.kind,
      taskToken,
      region: this.region,
      signal,
      callbacks: {
        onProgressUpdated: (progress) => tell(progress.convertedPercentage, ' onProgressUpdated ', progress),
        // A failed task reports 1 as well, like a successful one. Neither carries
        // `isLastProgress`, so a listener must not take 1 alone for success.
        onTaskFail: () => tell(1, ' onTaskFail '),
        onTaskSuccess: () => tell(1, ' onTaskSuccess '),
      },
    });
  }
}
