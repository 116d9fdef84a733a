/*
 * Takes a client back to where it was before a join, in one synchronous pass. The current abort
 * signal fires, the registered undo steps run, then the data of the join and the media are
 * dropped. Connections close in the background, so control returns before they have finished.
 */
import { errorText, logger, PromiseMutex } from '../foundation';
import { configDistribute } from '../signalling/access';
import type { P2PConnection } from '../transport';
import type { OrvanaRTCClient } from './orvana-rtc-client';

/** Every way out of a channel leads through here. Tells the application nothing. */
export function reset(client: OrvanaRTCClient): void {
  logger.debug(`[${client._clientId}] reset client`);
  client._requestCancelSource.abort();
  // An aborted controller stays aborted, so the next join needs a fresh one.
  client._requestCancelSource = new AbortController();
  configDistribute.stopGetConfigDistribute();
  // The list is emptied before the first undo runs, so no step can run twice.
  for (const undo of client._undoOnReset.splice(0)) undo();
  forgetJoin(client);
  closeMedia(client);
}

function forgetJoin(client: OrvanaRTCClient): void {
  client._streamFallbackTypeCacheMap.clear();
  client._remoteStreamTypeCacheMap.clear();
  client._proxyServer = undefined;
  client._joinInfo = undefined;
  client._sessionId = null;
  client._statsCollector.reset();
  client._channelName = undefined;
  client._uid = undefined;
  client._key = undefined;
  // The application may hold the list.
  client._users.splice(0);
}

/** The gateway isn't told: the whole seat ends. Closing a connection ends the tracks that it received. */
function closeMedia(client: OrvanaRTCClient): void {
  // Gathered before the fields are cleared and closed last: whatever a closing sets off no longer
  // finds the old streams on the client.
  const connections = [client._highStream, client._lowStream, ...client._remoteStream.values()];
  client._highStream = undefined;
  client._lowStream = undefined;
  client._remoteStream = new Map();
  client._isMediaBlocked = false;
  for (const stopFollowing of client._bindEnabledTracks.values()) stopFollowing();
  client._bindEnabledTracks.clear();
  // New locks, so that an operation still holding an old one can't hold up the next join.
  client._publishMutex = new PromiseMutex('client-publish');
  client._subscribeMutex = new Map();
  for (const connection of connections) if (connection) close(client, connection);
}

/**
 * Nobody awaits this, so a failure ends here as a warning instead of an unhandled rejection.
 */
function close(client: OrvanaRTCClient, connection: P2PConnection): void {
  connection
    .closeP2PConnection(true)
    .catch((error) => logger.warning(`[${client._clientId}] close pc error`, errorText(error)));
}
