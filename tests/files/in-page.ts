/*
 * Puts the app's own upload, download, conversion and picture sizing on `globalThis.files`, where
 * a test reaches them through `page.evaluate`. Only plain values go back to the test. A failed
 * upload or download therefore comes back as text in its result, while `convert` and `imageInfo`
 * simply reject. An upload also shares its growing list of reports as `files.reports`.
 */
import { coursewareCache, registerServiceWorker } from '../../src/services/courseware-cache';
import { digestFile, isUploadCancelled, UploadService, type UploadProgress } from '../../src/services/upload';
import type { ApiConfig } from '../../src/session-core/base/api-base';
import { LegacyPPTConverterImplement, PPTKind } from '../../src/whiteboard/conversion';
import type { CoursewareRecord } from '../../src/wire/resources';

export interface Uploaded {
  reports: UploadProgress[];
  record?: CoursewareRecord;
  /** The reason, or "cancelled". */
  failure?: string;
}

/** Uploads the file of the page's input as the cloud disk would. `cancelIn` names the step to give up in. */
async function upload(
  config: ApiConfig,
  roomUuid: string,
  cancelIn?: 'sending' | 'converting',
): Promise<Uploaded> {
  const service = new UploadService(config);
  const file = document.querySelector('input')!.files![0]!;
  // Expects a name with a single dot: "deck.pptx" gives "deck" and "pptx".
  const [resourceName = '', ext = ''] = file.name.split('.');
  // One array under two names, so the reports can be read while the upload still runs.
  const reports: UploadProgress[] = (files.reports = []);
  try {
    const record = await service.handleUpload({
      file,
      fileSize: file.size,
      ext,
      resourceName,
      resourceUuid: await digestFile(file),
      converting: ['pptx', 'pdf'].includes(ext),
      kind: ext === 'pptx' ? PPTKind.Dynamic : PPTKind.Static,
      roomUuid,
      userUuid: config.rtmUid,
      onProgress(report) {
        reports.push(report);
        // At progress 0 the step is `false`, which equals no `cancelIn`, not even an absent one.
        // So "sending" cancels only after some bytes have gone.
        const step = report.isTransFile ? 'converting' : report.progress > 0 && 'sending';
        if (step === cancelIn) service.cancelFileUpload();
      },
    });
    return { reports, record };
  } catch (error) {
    return { reports, failure: isUploadCancelled(error) ? 'cancelled' : (error as Error).message };
  }
}

/** What a download reports, and last the error if it fails. It is cancelled once it has come to `cancelAt`. */
async function download(taskUuid: string, cancelAt = Infinity): Promise<(number | string)[]> {
  const heard: (number | string)[] = [];
  await coursewareCache
    .startDownload(taskUuid, (progress, controller) => {
      heard.push(progress);
      // The default of Infinity is never reached, so without `cancelAt` the download runs to its
      // end.
      if (progress >= cancelAt) controller.abort();
    })
    .catch((error: Error) => heard.push(String(error)));
  return heard;
}

const convert = (roomToken: string, url: string) =>
  new LegacyPPTConverterImplement(roomToken, 'cn-hz').convert({ url, kind: PPTKind.Dynamic });

async function imageInfo(bytes: number[]) {
  const service = new UploadService({} as ApiConfig);
  // The file itself stays in the page; the test compares only size and position.
  const { file: _file, ...info } = await service.fetchImageInfo(new File([new Uint8Array(bytes)], 'a'), 3, 4);
  return info;
}

const offered = {
  imageInfo,
  upload,
  /** Of the latest upload. */
  reports: [] as UploadProgress[],
  convert,
  download,
  cache: coursewareCache,
  registerServiceWorker,
};

declare global {
  // eslint-disable-next-line no-var
  var files: typeof offered;
}

globalThis.files = offered;
