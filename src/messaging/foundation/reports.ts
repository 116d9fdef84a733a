import { v4 as uuid } from 'uuid';
import type { RtmContext } from './context';

/** Ms. A report that nobody takes must not keep one of the page's few connections. */
const REPORT_MS = 10_000;

/** Stands for this installation in the reports, as long as the page lives. */
const installId = uuid();

export type ReportFields = Record<string, unknown>;

const asText = (_name: string, value: unknown): unknown =>
  typeof value === 'bigint' ? String(value) : value;

async function post(domain: string, body: string): Promise<void> {
  const headers = { 'Content-Type': 'application/json' };
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), REPORT_MS);
  const request = { method: 'POST', headers, body, signal: limit.signal };
  const response = await fetch(`${domain}/rtm/events`, request).finally(() => clearTimeout(timer));
  if (!response.ok) throw new Error(`the report was refused with ${response.status}`);
}

/** Nobody waits for a report, and a lost one changes nothing. */
export function sendEventReport({ areaConfig }: RtmContext, name: string, fields: ReportFields): void {
  const body = JSON.stringify({ name, fields }, asText);
  const [domain] = areaConfig.EVENT_REPORT_DOMAIN;
  const [backup] = areaConfig.EVENT_REPORT_BACKUP_DOMAIN;
  post(domain!, body)
    .catch(() => post(backup!, body))
    .catch(() => {});
}

/** Every login begins with this report, also one that is refused at once. */
export function reportSession(
  context: RtmContext,
  sid: string,
  userId: unknown,
  enableLogUpload: boolean,
): void {
  const { appId } = context;
  sendEventReport(context, 'Session', {
    appId,
    // Node 20 has no `navigator`.
    did: globalThis.navigator?.userAgent ?? 'node',
    elapse: 0,
    index: { index1: userId, index2: appId, index3: `enableLogUpload=${enableLogUpload}` },
    installId,
    lts: BigInt(Date.now()),
    os: 7,
    sid,
    userId,
    ver: '1.4.2',
    buildno: 801,
    subVersion: 301,
    version: 5,
  });
}
