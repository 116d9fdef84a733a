import { ErrorCode, logger, OrvanaRTCError } from '../foundation';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { reported } from './reported';
import { reset } from './reset';

/** The gateway needs no good-bye from somebody who wasn't there yet. */
export const leaveChannel = (client: OrvanaRTCClient): Promise<void> =>
  reported(client, 'LEAVE', undefined, async () => {
    const tag = `[${client._clientId}]`;
    logger.info(`${tag} Leaving channel`);
    // A join that still goes on ends with this error.
    client._requestCancelSource.abort(new OrvanaRTCError(ErrorCode.OPERATION_ABORTED, 'the client has left'));
    reset(client);
    const unlock = await client._leaveMutex.lock();
    try {
      if (client.connectionState === 'DISCONNECTED')
        return logger.info(`${tag} Leaving channel repeated, success`);
      await client._gateway.leave(client.connectionState !== 'CONNECTED');
      logger.info(`${tag} Leaving channel success`);
    } finally {
      unlock();
    }
  });
