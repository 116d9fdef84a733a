/*
 * Checks that changes a sender makes to his media reach the subscriber: first a beauty effect on
 * the camera, then a sound file as an audio track. Both are measured on Ben's side, as brightness
 * and as volume, and polled because they arrive with a delay.
 */
import { expect, it } from 'vitest';
import { toneFile } from '../../src/webrtc-client/media/testing/sound-file';
import type { Person } from '../support/browser';
import { usePeople, useServices } from '../support/use';
import { join, openClient } from './client-page';
import { seesAndHears, useClientPage } from './use';

const services = useServices({ env: useClientPage() });
const people = usePeople();

/** Ms. Without a GPU the effect is drawn by a processor that other tests need too. */
const PATIENCE = { timeout: 30_000 };

/** Of the received picture, 0 to 255. */
const brightness = ({ page }: Person): Promise<number> =>
  page.evaluate(() => {
    // Four bytes a pixel, of which the fourth is skipped. The weights add up to 1, so the mean
    // stays within 0 to 255: a pixel of 100, 150, 200 counts 30 + 88.5 + 22 = 140.5. Without a
    // frame the result is 0.
    const { data = [] } = client.remoteUsers[0]?.videoTrack?.getCurrentFrameData() ?? {};
    let sum = 0;
    for (let i = 0; i < data.length; i += 4)
      sum += 0.3 * data[i]! + 0.59 * data[i + 1]! + 0.11 * data[i + 2]!;
    return sum / (data.length / 4 || 1);
  });

it('lets the subscriber see a lightened picture and hear a sound file', async () => {
  const [anna, ben] = [await openClient(services(), people), await openClient(services(), people)];
  await Promise.all([join(services(), anna, 'effects', 1), join(services(), ben, 'effects', 2)]);
  await anna.page.evaluate(async () => {
    // Kept as a global because the later calls to `evaluate` switch the effect on this same track.
    globalThis.camera = await OrvanaRTC.createCameraVideoTrack({
      encoderConfig: { width: 320, height: 240 },
    });
    await client.publish(camera);
  });
  await seesAndHears(ben, PATIENCE.timeout, 'video');
  const plain = await brightness(ben);
  const gain = () => expect.poll(async () => (await brightness(ben)) - plain, PATIENCE);
  await anna.page.evaluate(() =>
    camera.setBeautyEffect(true, { lighteningLevel: 1, lighteningContrastLevel: 2 }),
  );
  await gain().toBeGreaterThan(25);
  await seesAndHears(ben, PATIENCE.timeout, 'video');
  await anna.page.evaluate(() => camera.setBeautyEffect(false));
  // Some drift against `plain` is allowed, since the camera's picture moves.
  await gain().toBeLessThan(8);
  await seesAndHears(ben, PATIENCE.timeout, 'video');

  await anna.page.route('**/bell.wav', (route) => route.fulfill({ body: Buffer.from(toneFile(1)) }));
  // A handle leaves the track in the page, so that the steps below act on one and the same object.
  const bell = await anna.page.evaluateHandle(() =>
    OrvanaRTC.createBufferSourceAudioTrack({ source: '/bell.wav' }),
  );
  const level = () =>
    expect.poll(
      () => ben.page.evaluate(() => client.remoteUsers[0]?.audioTrack?.getVolumeLevel() ?? 0),
      PATIENCE,
    );
  await bell.evaluate((track) => client.publish(track));
  await bell.evaluate((track) => track.startProcessAudioBuffer({ loop: true }));
  await level().toBeGreaterThan(0.2);
  await bell.evaluate((track) => track.pauseProcessAudioBuffer());
  await level().toBeLessThan(0.05);
}, 120_000);
