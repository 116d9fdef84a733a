import type { JoinInfo } from '../../foundation/contract';
import { ErrorCode, OrvanaRTCError } from '../../foundation/errors';

/** First step of every join. The network has no proxies of its own to offer so far. */
export async function getCloudProxyServer({ cloudProxyServer }: JoinInfo): Promise<void> {
  if (cloudProxyServer === 'disabled') return;
  throw new OrvanaRTCError(ErrorCode.NOT_SUPPORTED, `there is no cloud proxy "${cloudProxyServer}"`);
}
