import {
  delay,
  filter,
  forkJoin,
  map,
  merge,
  NEVER,
  type Observable,
  take,
  throwError,
  timeout,
  timer,
  mergeMap,
} from 'rxjs';
import type {
  FileDownloadIndexGet,
  FileDownloadIndexRet,
  FileUploadIndexErr,
  FileUploadIndexFin,
  FileUploadIndexGet,
  FileUploadIndexRet,
  FileUploadIndexSet,
  RtmPackets,
} from '../../wire/rtm';
import { UploadMediaError } from '../foundation/error-codes';
import { RtmFailureError, RtmInvalidStateError, RtmTimeoutError } from '../foundation/errors';
import type { Line, Numbered } from '../session/line';

const INDEX_MS = 10_000;
/** How long the first answer waits for the other socket's, which may name further servers. */
const SECOND_ANSWER_MS = 500;

type Question<P> = Omit<P, 'seq'>;

/** Where the chunks of a file are, by chunk: servers are IPv4 addresses as numbers, 0 is none. */
export interface DownloadIndex {
  serverList: number[][];
  backupList: number[][];
  unit: number;
}

/** Asks which servers hold, or shall hold, a file. */
export class FileIndex {
  constructor(private readonly line: Line) {}

  /** Listen in the same step: what nobody hears is lost. */
  fetchFileUploadIndexGet(file: Question<FileUploadIndexGet>): {
    ret: Observable<FileUploadIndexRet>;
    fin: Observable<FileUploadIndexFin>;
    err: Observable<never>;
    timeout: Observable<never>;
  } {
    const answers = this.ask('FileUploadIndexGet', file);
    return {
      ret: merge(...answers('FileUploadIndexRet')).pipe(take(1)),
      fin: merge(...answers('FileUploadIndexFin')).pipe(take(1)),
      err: refusals(answers('FileUploadIndexErr'), 'The media message upload failure, code %d'),
      timeout: timer(INDEX_MS).pipe(mergeMap(timedOut)),
    };
  }

  /** Whichever of those comes first. */
  requestFileUploadIndexGet(
    file: Question<FileUploadIndexGet>,
  ): Promise<FileUploadIndexRet | FileUploadIndexFin> {
    const answers = this.fetchFileUploadIndexGet(file);
    return this.line.wait(merge(answers.ret, answers.fin, answers.err, answers.timeout));
  }

  /** Tells where each chunk went. */
  requestFileUploadIndexSet(chunks: Question<FileUploadIndexSet>): Promise<FileUploadIndexFin> {
    const answers = this.ask('FileUploadIndexSet', chunks);
    const refused = refusals(answers('FileUploadIndexErr'), 'FileUploadIndexSet failure, code %d');
    return this.first(merge(...answers('FileUploadIndexFin'), refused));
  }

  requestFileDownloadIndexGet(file: Question<FileDownloadIndexGet>): Promise<DownloadIndex> {
    const answers = this.ask('FileDownloadIndexGet', file)('FileDownloadIndexRet');
    const one = merge(...answers).pipe(take(1), delay(SECOND_ANSWER_MS));
    return this.first(
      merge(one.pipe(map((answer) => joined([answer]))), forkJoin(answers).pipe(map(joined))),
    );
  }

  /** Sends the question on every socket; the result gives the answers of a name, one for each socket. */
  private ask<Q extends Numbered>(name: Q, fields: Partial<RtmPackets[Q]>) {
    const sockets = this.line.getLoginSockets();
    if (!sockets.length) throw new RtmInvalidStateError('Client is not logged in');
    const seq = this.line.send(name, fields);
    return <A extends Numbered>(answer: A) =>
      sockets.map((socket) =>
        socket.fromReceived(answer).pipe(
          filter((packet) => packet.seq === seq),
          take(1),
        ),
      );
  }

  private first<T>(answers: Observable<T>): Promise<T> {
    // Sockets that are replaced meanwhile end their answers: the time limit must outlive them.
    const open = merge(answers, NEVER);
    return this.line.wait(open.pipe(timeout({ first: INDEX_MS, with: timedOut })));
  }
}

const timedOut = () =>
  throwError(
    () => new RtmTimeoutError('The media index timed out', UploadMediaError.UPLOAD_MEDIA_ERR_TIMEOUT),
  );

const refusals = (answers: Observable<FileUploadIndexErr>[], text: string): Observable<never> =>
  merge(...answers).pipe(
    map(({ code }) => {
      throw new RtmFailureError([text, code], {
        code: UploadMediaError.UPLOAD_MEDIA_ERR_FAILURE,
        serverCode: code,
      });
    }),
  );

/** The last answer decides how many chunks there are, and its servers come first. */
function joined(answers: FileDownloadIndexRet[]): DownloadIndex {
  const before = (next: number[], lists: number[][]) =>
    next.map((server, chunk) => [server, ...(lists[chunk] ?? [])]);
  return answers.reduce<DownloadIndex>(
    ({ serverList, backupList }, { servers, backups, unit }) => ({
      serverList: before(servers, serverList),
      backupList: before(backups, backupList),
      unit,
    }),
    { serverList: [], backupList: [], unit: 0 },
  );
}
