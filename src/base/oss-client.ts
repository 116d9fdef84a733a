import type OSS from 'ali-oss';
import type { OssCredentials } from '../wire/resources';
import { httpBase } from '../wire/scheme';
import { hosts } from '../wire/settings';

export type OssClient = OSS;

/** Credentials serve one upload. Without a time for their renewal the client warns. */
const NEVER_RENEWED_MS = 86_400_000;

/** A client of the OSS interface. It is larger than the home page, so it comes when it is needed. */
export async function createOssClient(credentials: Omit<OssCredentials, 'ossKey'>): Promise<OssClient> {
  const { default: Client } = await import('ali-oss');
  const host = credentials.ossEndpoint.replace(/^https?:\/\/|\/$/g, '');
  return new Client({
    accessKeyId: credentials.accessKeyId,
    accessKeySecret: credentials.accessKeySecret,
    stsToken: credentials.securityToken,
    refreshSTSTokenInterval: NEVER_RENEWED_MS,
    bucket: credentials.bucketName,
    endpoint: httpBase(host),
    // Elsewhere a bucket has a host name of its own. The local services have only theirs.
    cname: host === hosts.main,
  });
}
