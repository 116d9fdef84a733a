/*
 * Takes the camera away from a teacher's page and checks that the class still hears him. The two
 * functions below replace methods of `navigator.mediaDevices` and leave a global behind that
 * undoes it. They are sent to the page as text, so they can use only their argument and what the
 * page itself has.
 */
import { expect, it } from 'vitest';
import { Role } from '../../src/wire/rest';
import { usePeople, useServices } from '../support/use';
import { captured, enter, hears, sees, SOON, toldTo, untilTold, useClassPage } from './use';

const services = useServices({ env: useClassPage() });
const people = usePeople();

/** Runs in the page: no camera starts until `mendCamera` is called. */
function breakCamera(name: string): void {
  const devices = navigator.mediaDevices;
  // Once taken off its object, the browser's method has to be called with `devices` as `this`, or
  // it throws.
  const { getUserMedia } = devices;
  devices.getUserMedia = (wanted) =>
    wanted?.video
      ? Promise.reject(new DOMException('the camera is out of reach', name))
      : getUserMedia.call(devices, wanted);
  globalThis.mendCamera = () => Object.assign(devices, { getUserMedia });
}

/** Runs in the page: its camera ends, and isn't listed until `plugCamera` is called. */
function unplugCamera(): void {
  const devices = navigator.mediaDevices;
  const { enumerateDevices } = devices;
  devices.enumerateDevices = async () =>
    (await enumerateDevices.call(devices)).filter(({ kind }) => kind !== 'videoinput');
  globalThis.plugCamera = () => {
    Object.assign(devices, { enumerateDevices });
    devices.dispatchEvent(new Event('devicechange'));
  };
  const camera = keptMedia.tracks.find(({ kind }) => kind === 'video')!;
  // `stop` ends a track without an `ended` event, so the page would learn nothing; the event is
  // sent by hand, as if the device had gone.
  camera.stop();
  camera.dispatchEvent(new Event('ended'));
  devices.dispatchEvent(new Event('devicechange'));
}

declare global {
  // eslint-disable-next-line no-var
  var mendCamera: () => void;
  // eslint-disable-next-line no-var
  var plugCamera: () => void;
}

it.each([
  // Who refuses wants to be off, and the room says so.
  ['refused', 'NotAllowedError', ['toast.device_permission_missing']],
  ['missing', 'NotFoundError', ['toast.camera_missing']],
  ['taken by another program', 'NotReadableError', ['toast.camera_busy']],
])('tells a teacher once that the camera is %s, and lets the class hear him', async (_how, error, told) => {
  const [tom, amy] = [await people.open(services().origin), await people.open(services().origin)];
  await tom.page.evaluate(breakCamera, error);
  // The name of the error serves as the room, which keeps the cases apart.
  await enter(tom, 'tom', Role.teacher, error);
  await enter(amy, 'amy', Role.student, error);
  await hears(amy, 'tom');
  // The whole list is compared, so a message told twice fails as well.
  await expect.poll(async () => (await toldTo(tom)).map(String).toSorted(), { timeout: SOON }).toEqual(told);
  expect(await captured(tom, 'video')).toEqual([]);
});

it('goes on when the camera is unplugged, and shows it again once it is back', async () => {
  const [tom, amy] = [await people.open(services().origin), await people.open(services().origin)];
  await enter(tom, 'tom', Role.teacher, 'unplugged');
  await enter(amy, 'amy', Role.student, 'unplugged');
  await sees(amy, 'tom');
  // Has to come first: `unplugCamera` sends its events at once, and a page that then asks for a
  // camera must not get one.
  await tom.page.evaluate(breakCamera, 'NotFoundError');
  await tom.page.evaluate(unplugCamera);
  await untilTold(tom, 'toast.video_equipment_has_changed');
  await hears(amy, 'tom');
  expect(await captured(tom, 'video')).toEqual([]);
  // The camera has to work before it is announced, since `plugCamera` sends the event on which the
  // page may try it at once.
  await tom.page.evaluate(() => {
    mendCamera();
    plugCamera();
  });
  await sees(amy, 'tom');
});
