import type { OssClient } from '../../base/oss-client';
import type { ApiEnvelope } from '../../session-core/base/http';
import { connectionLost } from './failures';

/** Progress moves part by part, so a small file gets small parts. The client takes none below 100 kB. */
const PART_BYTES = { least: 100 * 1024, most: 1024 * 1024 };
const WANTED_PARTS = 50;

/** Each part has a minute. With more of them at once, a slow line would miss it. */
const PARTS_AT_ONCE = 2;

interface Multipart {
  key: string;
  file: Blob;
  callback: { url: string; body: string; contentType: string };
  onProgress(fraction: number): void;
}

interface Stored<T> {
  status: number;
  objectUrl: string;
  /** What the callback answered. */
  reply?: ApiEnvelope<T>;
}

const partSizeOf = ({ size }: Blob): number =>
  Math.min(PART_BYTES.most, Math.max(PART_BYTES.least, Math.ceil(size / WANTED_PARTS)));

/** The client's marks for a request that broke off or timed out. */
const isLineFailure = (error: unknown): boolean => ((error as { status?: number }).status ?? 0) < 0;

export async function putInParts<T>(client: OssClient, upload: Multipart): Promise<Stored<T>> {
  const { key, file, callback } = upload;
  let uploadId: string | undefined;
  try {
    const { res, data } = await client.multipartUpload(key, file, {
      callback,
      partSize: partSizeOf(file),
      parallel: PARTS_AT_ONCE,
      progress(fraction: number, checkpoint?: { uploadId: string } | null) {
        uploadId ??= checkpoint?.uploadId;
        upload.onProgress(fraction);
      },
    });
    // The client's own `getObjectUrl` leaves the bucket out, and fails for a host that is a number.
    const [address = ''] = (res as { requestUrls?: string[] }).requestUrls ?? [];
    return { status: res.status, objectUrl: address.split('?')[0]!, reply: data as ApiEnvelope<T> };
  } catch (error) {
    // The storage keeps the parts until it is told, or for an hour.
    if (uploadId) client.abortMultipartUpload(key, uploadId).catch(() => {});
    throw isLineFailure(error) ? connectionLost(error) : error;
  }
}
