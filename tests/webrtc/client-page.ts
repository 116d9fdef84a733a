import type {
  CameraVideoTrack,
  ClientConfig,
  MediaKind,
  MicrophoneAudioTrack,
  OrvanaRTCClient,
  OrvanaRTCError,
  OrvanaRTCFactory,
  RemoteUser,
} from '../../src/webrtc-client';
import type { Person } from '../support/browser';
import { writePage } from '../support/page';
import type { Services } from '../support/services';

declare global {
  // eslint-disable-next-line no-var
  var OrvanaRTC: OrvanaRTCFactory;
  // eslint-disable-next-line no-var
  var client: OrvanaRTCClient;
  /** What the client has told so far: the event's name, then uids, kinds and states. */
  // eslint-disable-next-line no-var
  var told: string[];
  // What `publish` sends.
  // eslint-disable-next-line no-var
  var camera: CameraVideoTrack;
  // eslint-disable-next-line no-var
  var microphone: MicrophoneAudioTrack;
}

const PAGE = `<!doctype html><title>client</title>
<script src="/settings.js"></script>
<script type="module">
  import { OrvanaRTC } from './client.js';
  globalThis.OrvanaRTC = OrvanaRTC;
</script>`;

/** Builds a page that has the client and nothing else. */
export const writeClientPage = (folder: string): Promise<void> =>
  writePage(folder, PAGE, {
    build: { lib: { entry: 'src/webrtc-client/index.ts', formats: ['es'], fileName: 'client' } },
  });

/** Runs in the page. The client receives and plays everybody who sends. */
function installClient(config: ClientConfig): void {
  globalThis.told = [];
  globalThis.client = OrvanaRTC.createClient(config);
  const nameOf = (value: unknown): string =>
    value instanceof Object ? String((value as RemoteUser).uid) : String(value);
  const events = [
    'user-joined',
    'user-left',
    'user-published',
    'user-unpublished',
    'connection-state-change',
    'media-reconnect-start',
    'media-reconnect-end',
    'token-privilege-did-expire',
    'crypt-error',
    'is-using-cloud-proxy',
  ] as const;
  for (const event of events)
    client.on(event, (...args: unknown[]) => {
      told.push([event, ...args.filter((arg) => arg !== undefined).map(nameOf)].join(' '));
    });
  const receive = async (user: RemoteUser, kind: MediaKind) => {
    const track = await client.subscribe(user, kind);
    const slot = document.createElement('div');
    slot.style.cssText = 'width: 320px; height: 240px';
    document.body.append(slot);
    track.play(slot);
  };
  client.on('user-published', (user, kind) => {
    receive(user, kind).catch((error: OrvanaRTCError) => {
      // Somebody who leaves at once is nobody's fault.
      if (error.code !== 'OPERATION_ABORTED') throw error;
    });
  });
}

/** Somebody in a page of his own with a client that hasn't joined. */
export async function openClient(
  services: Services,
  people: { open(url: string): Promise<Person> },
  config: ClientConfig = { mode: 'live', codec: 'vp8', role: 'host' },
): Promise<Person> {
  const person = await people.open(services.origin);
  await person.page.waitForFunction(() => 'OrvanaRTC' in globalThis);
  await person.page.evaluate(installClient, config);
  return person;
}

export async function join(
  services: Services,
  { page }: Person,
  channel: string,
  uid: number,
): Promise<void> {
  const token = await services.token('rtc', { channel, uid });
  const { appId } = services.settings;
  await page.evaluate((args) => client.join(...args), [appId, channel, token, uid] as const);
}

/** Sends microphone and camera. */
export const publish = ({ page }: Person): Promise<void> =>
  page.evaluate(async () => {
    const [microphone, camera] = await OrvanaRTC.createMicrophoneAndCameraTracks();
    Object.assign(globalThis, { microphone, camera });
    await client.publish([microphone, camera]);
  });

export const toldTo = ({ page }: Person): Promise<string[]> => page.evaluate(() => told);
