/*
 * Asks the service for the number of members of several channels at once and returns the counts by
 * channel ID. Each count is also emitted on the session, where a joined RtmChannel of that name
 * picks it up and updates its own `memberCount`. The login is checked before the arguments, so
 * that error wins when both are wrong.
 */
import { RtmLimit } from '../../wire/rtm';
import type { CurrentLogin } from '../session/current-login';
import { GetChannelMemberCountError } from '../foundation/error-codes';
import { RtmInvalidArgumentError } from '../foundation/errors';
import { isValidId } from '../foundation/ids';

export async function getChannelMemberCount(
  login: CurrentLogin,
  channelIds: string[],
): Promise<Record<string, number>> {
  const session = login.requireConnected(
    GetChannelMemberCountError.GET_CHANNEL_MEMBER_COUNT_ERR_USER_NOT_LOGGED_IN,
  );
  checkChannels(channelIds);
  const codes = {
    rejected: GetChannelMemberCountError.GET_CHANNEL_MEMBER_COUNT_ERR_FAILURE,
    timeout: GetChannelMemberCountError.GET_CHANNEL_MEMBER_COUNT_ERR_TIMEOUT,
  };
  const reply = await session.line.request('GroupCountGet', { groups: channelIds }, 'GroupCountRet', codes);
  // Entries whose ID isn't valid are left out of both the events and the result.
  const counts = reply.groupInfos.filter(({ group }) => isValidId(group));
  for (const { group, memberCount } of counts) session.emit('memberCount', group, memberCount);
  return Object.fromEntries(counts.map(({ group, memberCount }) => [group, memberCount]));
}

function checkChannels(channelIds: string[]): void {
  const refuse = (text: string, code: number) => new RtmInvalidArgumentError(text, code);
  const invalid = GetChannelMemberCountError.GET_CHANNEL_MEMBER_COUNT_ERR_INVALID_ARGUMENT;
  const isList = Array.isArray(channelIds) && channelIds.every((id) => typeof id === 'string');
  // `isList` goes first, since the length means nothing until the value is known to be an array.
  if (!isList || !channelIds.length) throw refuse('Invalid arguments: channelIds', invalid);
  // The number is checked before the single IDs, so a list that is too long gives the limit's code
  // even if it also holds a bad ID.
  if (channelIds.length > RtmLimit.countedChannels)
    throw refuse(
      `getChannelMemberCount exceed limit of ${RtmLimit.countedChannels} channelIds`,
      GetChannelMemberCountError.GET_CHANNEL_MEMBER_COUNT_ERR_EXCEED_LIMIT,
    );
  const wrong = channelIds.findIndex((id) => !isValidId(id));
  if (wrong >= 0) throw refuse(`getChannelMemberCount channel id ${channelIds[wrong]!} is invalid`, invalid);
}
