import { action, makeObservable, observable, observableRef, runInAction } from 'mobx';
import { redact } from '../../base/redact';
import {
  digestFile,
  isUploadCancelled,
  type UploadProgress,
  type UploadRequest,
  type UploadService,
} from '../../services/upload';
import { PPTKind } from '../../whiteboard/conversion';
import { digest } from '../../wire/digest';
import type { CoursewareRecord } from '../../wire/resources';

/** What a screen says about a file; the store knows who sends it, and into which room. */
export type FileRequest = Omit<UploadRequest, 'roomUuid' | 'userUuid'>;

/** The file that the user has chosen, from that moment until it is listed or given up. */
export interface ChosenFile {
  file: File;
  resourceName: string;
  ext: string;
  /** Per cent. */
  progress: number;
  isConverting: boolean;
  failure?: Error;
}

/** Where uploads go. */
interface Destination {
  /** Throws before the class is joined. */
  service(): UploadService;
  sender(): Pick<UploadRequest, 'roomUuid' | 'userUuid'>;
  /** Resolves when a file can be listed. Its line may be broken at that moment. */
  ready(): Promise<void>;
  list(record: CoursewareRecord): void;
}

const CONVERTED = ['ppt', 'pptx', 'doc', 'docx', 'pdf'];

/** As in "lesson.final.pptx". The dots of "1. Intro" and "Unit 2.3" belong to the name. */
const FURTHER_ENDINGS = /(?<=\p{L})(\.[a-z]+)+$/u;

function namesOf({ name }: File): Pick<ChosenFile, 'resourceName' | 'ext'> {
  const [, stem, ext = ''] = /^(.*)\.([^.]*)$/s.exec(name) ?? [];
  return { resourceName: stem?.replace(FURTHER_ENDINGS, '') || name, ext: ext.toLowerCase() };
}

async function requestFor(file: File, onProgress: FileRequest['onProgress']): Promise<FileRequest> {
  const { resourceName, ext } = namesOf(file);
  const resourceUuid = digest(await digestFile(file));
  if (ext === 'pptx') console.log('upload dynamic pptx');
  const kind = ext === 'pptx' ? PPTKind.Dynamic : PPTKind.Static;
  const converting = CONVERTED.includes(ext);
  return { file, fileSize: file.size, ext, resourceName, resourceUuid, converting, kind, onProgress };
}

/** One file at a time on its way into the room's list. It goes on, and can be seen again, when the disk is closed. */
export class CoursewareUpload {
  fileLoading = false;
  chosen?: ChosenFile = undefined;
  private sending?: AbortController;
  /** The one that took the last file. */
  private service?: UploadService;

  constructor(private readonly destination: Destination) {
    makeObservable<this, 'show'>(this, { fileLoading: observable, chosen: observableRef, show: action });
  }

  /** Resolves also when it fails. */
  async handleUpload(request: FileRequest): Promise<void> {
    await this.store(request).catch((error: unknown) => console.error(redact(error)));
  }

  /** Takes the place of a file that is still on its way. A failure stays in `chosen` until the next step. */
  async send(file: File): Promise<'listed' | 'failed' | 'cancelled'> {
    this.cancel();
    const { signal } = (this.sending = new AbortController());
    this.show({ file, ...namesOf(file), progress: 0, isConverting: false });
    try {
      const request = await requestFor(file, (report) => signal.aborted || this.takeProgress(report));
      signal.throwIfAborted();
      await this.store(request, signal);
      if (!signal.aborted) this.show(undefined);
      return 'listed';
    } catch (error) {
      if (signal.aborted || isUploadCancelled(error)) return 'cancelled';
      console.error(redact(error));
      this.show({ ...this.chosen!, failure: error as Error });
      return 'failed';
    }
  }

  /** Also forgets a failure. */
  cancel(): void {
    this.sending?.abort();
    this.show(undefined);
    if (this.fileLoading) this.service?.cancelFileUpload();
  }

  private async store(request: FileRequest, signal?: AbortSignal): Promise<void> {
    const service = (this.service = this.destination.service());
    runInAction(() => (this.fileLoading = true));
    try {
      const record = await service.handleUpload({ ...request, ...this.destination.sender() });
      if (!record?.resourceUuid) throw new Error('The service did not record the file');
      await this.destination.ready();
      signal?.throwIfAborted();
      this.destination.list(record);
    } finally {
      runInAction(() => (this.fileLoading = false));
    }
  }

  private takeProgress({ progress, isTransFile = false }: UploadProgress): void {
    const chosen = this.chosen!;
    // The conversion begins when the file is stored, some time before its first report.
    const isConverting = isTransFile || (progress === 1 && CONVERTED.includes(chosen.ext));
    this.show({ ...chosen, progress: Math.floor(100 * progress), isConverting });
  }

  private show(chosen: ChosenFile | undefined): void {
    this.chosen = chosen;
  }
}
