import type { ChooseServerReply } from '../../src/wire/rtc';
import type { Person } from './browser';
import { installGatewayClient } from './gateway-page';
import type { Services } from './services';

export const BOTH = { audio: true, video: true };

/** Asks the access point for a ticket, with a token that is right. */
export async function ticketFor(services: Services, channel: string, uid: number): Promise<string> {
  const key = await services.token('rtc', { channel, uid });
  const response = await fetch(`${services.origin}/api/v1?action=wrtc_gateway`, {
    method: 'POST',
    body: JSON.stringify({ key, cname: channel, uid }),
  });
  const { addresses } = (await response.json()) as ChooseServerReply;
  return addresses[0]!.ticket ?? '';
}

/** Gives a person with a blank page a seat in a channel; nothing is sent or received yet. */
export async function takeSeat(
  person: Person,
  channel: string,
  ticket: string,
  codec = 'vp8',
): Promise<void> {
  await person.page.evaluate(installGatewayClient, { channel, codec });
  await person.page.evaluate((own) => gateway.join(own), ticket);
}

export const publish = (person: Person, kinds = BOTH): Promise<void> =>
  person.page.evaluate((wanted) => gateway.publish(wanted), kinds);

export const subscribe = (person: Person, uid: number, kinds = BOTH): Promise<void> =>
  person.page.evaluate(([id, wanted]) => gateway.subscribe(id, wanted), [uid, kinds] as const);
