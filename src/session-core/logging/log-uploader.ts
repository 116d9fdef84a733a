import { createOssClient } from '../../base/oss-client';
import { pick } from '../../base/pick';
import { redact } from '../../base/redact';
import { digest } from '../../wire/digest';
import { StorageVendor } from '../../wire/resources';
import type { LogPolicy } from '../../wire/rest';
import { hosts, localServices } from '../../wire/settings';
import type { ApiEnvelope } from '../base/http';
import { requestJson } from '../base/timed-fetch';
import { GenericError, GenericErrorWrapper } from '../errors';
import { printLine } from './console-line';
import { operatingSystem } from './operating-system';

declare global {
  /** Set by an embedded-browser client around the page. */
  // eslint-disable-next-line no-var
  var orvanaBridge: unknown;
}

/** The storage client gives a request a minute; 20 MB on a slow line need more. */
const PUT_LIMIT_MS = 600_000;

/** The embedded browser runs on this machine. */
const BRIDGE_LIMIT_MS = 10_000;

type LogExtension = 'log' | 'zip';

/** The log's id; -1 when the service names none, nothing when nothing was sent. */
export type UploadResult = string | number | undefined;

export type LogUploadCredentials = Omit<LogPolicy, 'preSignedUrl'> & { presignedUrl: string };

/** Sends a log in three steps: a signed request for a permission, the file to the storage, the storage's callback. */
export class LogUploader {
  constructor(
    readonly appID: string,
    readonly sdkDomain: string,
  ) {}

  async fetchStsToken(roomId: string, fileExt: LogExtension): Promise<LogUploadCredentials> {
    const timestamp = String(Date.now());
    const data = this.policyRequest(roomId, fileExt);
    const sign = digest(localServices().logSalt + JSON.stringify(data) + timestamp);
    const url = `${this.sdkDomain}/monitor/v1/log/oss/policy`;
    const policy = await requestJson<LogPolicy>({
      url,
      method: 'POST',
      data,
      outHeaders: { sign, timestamp },
    });
    if (!policy) throw new GenericError('the log service gave no credentials');
    return {
      ...pick(policy, 'vendor', 'bucketName', 'callbackBody', 'callbackContentType'),
      ...pick(policy, 'accessKeyId', 'accessKeySecret', 'securityToken', 'ossKey'),
      presignedUrl: policy.preSignedUrl,
    };
  }

  async uploadToOss(
    roomId: string,
    file: Blob,
    ext: LogExtension,
    vendor: number = StorageVendor.oss,
  ): Promise<UploadResult> {
    if (vendor === StorageVendor.oss) return this.uploadToOssAli(roomId, file, ext);
    return vendor === StorageVendor.presignedPut ? this.uploadToOssAWS(roomId, file, ext) : undefined;
  }

  async uploadToOssAli(roomId: string, file: Blob, ext: LogExtension): Promise<string | number> {
    try {
      return await this.put(await this.fetchStsToken(roomId, ext), file);
    } catch (error) {
      const { api_error: errCode } = (error ?? {}) as { api_error?: string };
      throw GenericErrorWrapper(error, { errCode });
    }
  }

  /** Both vendors take logs through the same interface. */
  uploadToOssAWS(roomId: string, file: Blob, ext: LogExtension): Promise<string | number> {
    return this.uploadToOssAli(roomId, file, ext);
  }

  /** The embedded browser's log follows where there is one; the first file is stored whatever becomes of it. */
  async uploadLogFile(roomId: string, file: Blob, vendor?: number): Promise<UploadResult> {
    const result = await this.uploadToOss(roomId, file, 'log', vendor);
    if (globalThis.orvanaBridge)
      await this.uploadCefLogFile(roomId, vendor).catch((error: unknown) =>
        printLine('WARN', "the embedded browser's log was not uploaded: ", String(error)),
      );
    return result;
  }

  uploadZipLogFile(roomId: string, archive: BlobPart, vendor?: number): Promise<UploadResult> {
    return this.uploadToOss(roomId, new Blob([archive]), 'zip', vendor);
  }

  async uploadCefLogFile(roomId: string, vendor?: number): Promise<void> {
    const response = await fetch(hosts.bridgeLog, { signal: AbortSignal.timeout(BRIDGE_LIMIT_MS) });
    if (!response.ok) throw new GenericError({ message: 'no such log', code: response.status });
    const content = await response.blob();
    const file = new File([content], `${roomId}-cef.log`, { type: content.type });
    await this.uploadToOss(roomId, file, 'log', vendor);
  }

  private policyRequest(roomId: string, fileExt: LogExtension): object {
    const system = operatingSystem(globalThis.navigator?.userAgent ?? '');
    return {
      appId: this.appID,
      appVersion: 'orvana_rte_sdk_version',
      deviceName: system.name,
      deviceVersion: system.version,
      fileExt,
      platform: globalThis.isDesktopShell ? 'Desktop' : 'Web',
      tag: { roomId: roomId || 0 },
    };
  }

  private async put(credentials: LogUploadCredentials, file: Blob): Promise<string | number> {
    const client = await createOssClient({ ...credentials, ossEndpoint: hosts.logStorage });
    const url = `${this.sdkDomain}/monitor/v1/log/oss/callback`;
    const body = credentials.callbackBody;
    console.log('log: ossCallbackUrl ', url, ' body ', redact(JSON.stringify(body)));
    const callback = { url, body, contentType: 'application/json' };
    const { data } = await client.put(credentials.ossKey, file, { callback, timeout: PUT_LIMIT_MS });
    const { code, msg, data: id } = (data ?? {}) as Partial<ApiEnvelope<string | number>>;
    // The storage passes a refusal on like any other answer.
    if (Number(code)) throw new GenericError({ message: msg }, { errCode: String(code) });
    return id ?? -1;
  }
}
