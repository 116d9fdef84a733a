/*
 * Turns a text user id into a number by asking the access points in turn. `ask` sends one request,
 * `wantsRetry` judges an answer and `mayRetry` an error, and both report the attempt. Once
 * `runWithRetry` is done, a last check separates a valid number from a refusal that came back as
 * an ordinary answer.
 */
import { getApErrorInfo, PacketUri } from '../../../wire/rtc';
import type { JoinInfo } from '../../foundation';
import { ErrorCode, OrvanaRTCError } from '../../foundation/errors';
import type { CancelToken } from '../../foundation/http';
import { SdkParameters } from '../../foundation/parameters';
import { reporter } from '../../foundation/reporting/event-reporter';
import { logger } from '../../foundation/reporting/logger';
import { type RetryConfig, runWithRetry } from '../../foundation/retry';
import { accessPointUrl, askAccessPoint, firstHosts, withAction } from './request';

/**
 * The largest unsigned 32-bit number, 4294967295.
 */
const MAX_UID = 2 ** 32 - 1;

interface UserAccountReply {
  code: number;
  uid: number;
}

/** The number that the network keeps for a text user id. */
export async function getUserAccount(
  stringUid: string,
  joinInfo: JoinInfo,
  cancelToken: CancelToken,
  retryConfig: Partial<RetryConfig>,
): Promise<number> {
  const urls = firstHosts(SdkParameters.ACCOUNT_REGISTER).map((host) => accessPointUrl(host, joinInfo));
  // Taken once, so the reports of all attempts share the start of the whole request.
  const lts = Date.now();
  const data = { sid: joinInfo.sid, opid: 10, appid: joinInfo.appId, string_uid: stringUid };
  const urlOf = (attempt: number): string => urls[attempt % urls.length] ?? '';
  const report = (attempt: number, uid: number | null, errorCode: string | null) => {
    const outcome = { success: errorCode === null, serverAddr: urlOf(attempt), uid, errorCode };
    reporter.reqUserAccount(joinInfo.sid, { lts, stringUid, extend: data, ...outcome });
  };

  const ask = (attempt: number): Promise<UserAccountReply> => {
    const url = withAction(urlOf(attempt), 'stringuid');
    return askAccessPoint({ url, uri: PacketUri.textUserId, data, cancelToken });
  };

  const wantsRetry = (answer: UserAccountReply, attempt: number): boolean => {
    const { code, uid } = answer;
    // A refusal that is final ends the series without an error; the check at the end of the
    // function turns it into one.
    if (code !== 0) {
      const { desc, retry } = getApErrorInfo(code);
      report(attempt, uid, desc);
      return retry;
    }
    if (uid >= 1 && uid <= MAX_UID) {
      report(attempt, uid, null);
      return false;
    }
    // Both 0 and 4294967296 land here. The throw makes this a failed attempt, so another access
    // point can be asked.
    logger.error(`Invalid Uint Uid ${stringUid} => ${uid}`, answer);
    report(attempt, uid, ErrorCode.INVALID_UINT_UID_FROM_STRING_UID);
    throw new OrvanaRTCError(ErrorCode.INVALID_UINT_UID_FROM_STRING_UID);
  };

  const mayRetry = (error: unknown, attempt: number): boolean => {
    const { code } = error as OrvanaRTCError;
    // A cancelled request is neither reported here nor tried again.
    if (code === ErrorCode.OPERATION_ABORTED) return false;
    report(attempt, null, code);
    return true;
  };

  // Has to keep step with `attempt`, from which the reports take the server's address.
  let next = 0;
  const answer = await runWithRetry(() => ask(next++), wantsRetry, mayRetry, retryConfig);
  if (answer.code === 0) return answer.uid;
  throw new OrvanaRTCError(ErrorCode.UNEXPECTED_RESPONSE, getApErrorInfo(answer.code).desc);
}
