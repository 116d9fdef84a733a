import { expect, it } from 'vitest';
import { Role } from '../../src/wire/rest';
import type { Person } from '../support/browser';
import { usePeople, useServices } from '../support/use';
import { captured, enter, hears, sees, toldTo, untilTold, useClassPage } from './use';

const services = useServices({ env: useClassPage() });
const people = usePeople();

/** Ms. Changes of devices are told once things are quiet. */
const AFTER_PLUG = 8000;

/** Runs in the page: it has no camera that works until `mendCamera` is called. */
function breakCamera(name: string): void {
  const devices = navigator.mediaDevices;
  const { getUserMedia, enumerateDevices } = devices;
  devices.getUserMedia = (wanted) =>
    wanted?.video
      ? Promise.reject(new DOMException('the camera is out of reach', name))
      : getUserMedia.call(devices, wanted);
  devices.enumerateDevices = async () =>
    (await enumerateDevices.call(devices)).filter(({ kind }) => kind !== 'videoinput');
  globalThis.mendCamera = () => Object.assign(devices, { getUserMedia, enumerateDevices });
}

declare global {
  // eslint-disable-next-line no-var
  var mendCamera: () => void;
}

const tellOfPlug = ({ page }: Person): Promise<boolean> =>
  page.evaluate(() => navigator.mediaDevices.dispatchEvent(new Event('devicechange')));

it.each([
  ['refused', 'NotAllowedError'],
  ['missing', 'NotFoundError'],
  ['taken by another program', 'NotReadableError'],
])('tells a teacher once that the camera is %s, and lets the class hear him', async (_how, error) => {
  const [tom, amy] = [await people.open(services().origin), await people.open(services().origin)];
  await tom.page.evaluate(breakCamera, error);
  await enter(tom, 'tom', Role.teacher, error);
  await enter(amy, 'amy', Role.student, error);
  await hears(amy, 'tom');
  expect(await toldTo(tom)).toEqual(['toast.media_method_call_failed']);
  expect(await captured(tom, 'video')).toEqual([]);
});

it('goes on when the camera is unplugged, and shows it again once it is back', async () => {
  const [tom, amy] = [await people.open(services().origin), await people.open(services().origin)];
  await enter(tom, 'tom', Role.teacher, 'unplugged');
  await enter(amy, 'amy', Role.student, 'unplugged');
  await sees(amy, 'tom');
  await tom.page.evaluate(breakCamera, 'NotFoundError');
  await tom.page.evaluate(() => {
    const camera = keptMedia.tracks.find(({ kind }) => kind === 'video')!;
    camera.stop();
    camera.dispatchEvent(new Event('ended'));
  });
  await tellOfPlug(tom);
  await untilTold(tom, 'toast.video_equipment_has_changed', AFTER_PLUG);
  await hears(amy, 'tom');
  expect(await captured(tom, 'video')).toEqual([]);
  await tom.page.evaluate(() => mendCamera());
  await tellOfPlug(tom);
  await sees(amy, 'tom', AFTER_PLUG);
});
