/*
 * Asks the service for the member counts of up to 32 channels. The login is checked before the
 * arguments, so a caller who isn't connected gets that error even for a bad list. The counts of
 * one reply go to the channels joined here and to the caller.
 */
import type { RtmClient } from './client';
import { GetChannelMemberCountError } from './error-codes';
import { RtmInvalidArgumentError } from './errors';
import { isValidId } from './ids';

const MAX_CHANNELS = 32;

export async function getChannelMemberCount(
  client: RtmClient,
  channelIds: string[],
): Promise<Record<string, number>> {
  const session = client.requireConnected(
    GetChannelMemberCountError.GET_CHANNEL_MEMBER_COUNT_ERR_USER_NOT_LOGGED_IN,
  );
  checkChannels(channelIds);
  const codes = {
    rejected: GetChannelMemberCountError.GET_CHANNEL_MEMBER_COUNT_ERR_FAILURE,
    timeout: GetChannelMemberCountError.GET_CHANNEL_MEMBER_COUNT_ERR_TIMEOUT,
  };
  const reply = await session.request('GroupCountGet', { groups: channelIds }, 'GroupCountRet', codes);
  for (const { group, memberCount } of reply.groupInfos)
    session.joinedChannels.get(group)?.onMemberCountUpdated(memberCount);
  // Built from the reply, so a channel that the service leaves out has no entry here, not a 0.
  return Object.fromEntries(reply.groupInfos.map(({ group, memberCount }) => [group, memberCount]));
}

function checkChannels(channelIds: string[]): void {
  const refuse = (text: string, code: number) => new RtmInvalidArgumentError(text, code);
  const invalid = GetChannelMemberCountError.GET_CHANNEL_MEMBER_COUNT_ERR_INVALID_ARGUMENT;
  const isList = Array.isArray(channelIds) && channelIds.every((id) => typeof id === 'string');
  if (!isList || !channelIds.length) throw refuse('Invalid arguments: channelIds', invalid);
  // Repeated ids count too. The limit comes before the check of each id: 33 ids with a bad one
  // among them fail with the limit's code.
  if (channelIds.length > MAX_CHANNELS)
    throw refuse(
      `getChannelMemberCount exceed limit of ${MAX_CHANNELS} channelIds`,
      GetChannelMemberCountError.GET_CHANNEL_MEMBER_COUNT_ERR_EXCEED_LIMIT,
    );
  const wrong = channelIds.findIndex((id) => !isValidId(id));
  if (wrong >= 0) throw refuse(`getChannelMemberCount channel id ${channelIds[wrong]!} is invalid`, invalid);
}
