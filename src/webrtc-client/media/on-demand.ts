import { ErrorCode, errorText, OrvanaRTCError } from '../foundation';

/** Code that few pages need comes when it is first asked for, and the line may fail just then. */
export const onDemand = <T>(loading: Promise<T>): Promise<T> =>
  loading.catch((error: unknown) => {
    throw new OrvanaRTCError(ErrorCode.NETWORK_ERROR, errorText(error));
  });
