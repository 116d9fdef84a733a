import { afterAll, afterEach, beforeAll } from 'vitest';
import type { Running } from '../../../local-services/main';
import { startServices } from '../../../local-services/testing/services';
import { type RtmClient, RtmSdk } from '../index';

/** The real services for all tests of a file. Whoever logs in is logged out after the test. */
export function withRealService(env: Record<string, string> = {}) {
  let services: Running;
  const clients: RtmClient[] = [];

  beforeAll(async () => {
    services = await startServices(env);
    const { port, chunkPort } = services.host.settings;
    globalThis.LOCAL_SERVICES = { port, chunkPort };
    RtmSdk.setParameter({ RECONNECTING_AP_INTERVAL: 50 });
  });
  afterEach(() => {
    for (const client of clients.splice(0))
      if (client.connectionState !== 'DISCONNECTED') client.logoutSync();
    services.host.control.reset();
  });
  afterAll(() => services.close());

  const tokenOf = (user: string, seconds?: number) => services.host.tokens.sign('rtm', { user }, seconds);

  async function loggedIn(uid: string, token = tokenOf(uid)) {
    const { appId } = services.host.settings;
    const client = RtmSdk.createInstance(appId, { logFilter: RtmSdk.LOG_FILTER_OFF }, ['GLOB']);
    const states: string[] = [];
    client.on('ConnectionStateChanged', (state, reason) => states.push(`${state} ${reason}`));
    clients.push(client);
    await client.login({ uid, token });
    return { client, states };
  }

  async function joined(uid: string, channelId: string) {
    const person = await loggedIn(uid);
    const channel = person.client.createChannel(channelId);
    const heard: string[] = [];
    channel.on('ChannelMessage', ({ text }, memberId) => heard.push(`${memberId}: ${text}`));
    channel.on('MemberJoined', (memberId) => heard.push(`${memberId} joined`));
    channel.on('MemberLeft', (memberId) => heard.push(`${memberId} left`));
    await channel.join();
    return { ...person, channel, heard };
  }

  const control = (path: string, body: object) =>
    fetch(`${services.address}/test/${path}`, { method: 'POST', body: JSON.stringify(body) });

  return { services: () => services, tokenOf, loggedIn, joined, control };
}
