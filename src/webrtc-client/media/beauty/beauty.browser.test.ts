/*
 * Runs the beauty effect in a real browser and judges it by the pixels, tracks and GPU objects it
 * leaves. The first tests go through local video tracks, measuring a sample picture or following a
 * camera; the later ones drive BeautyVideoProcessor directly to reach moments inside a start, a
 * hidden page and a lost context. Frames arrive in their own time, so most picture checks poll.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { LocalVideoTrack, type BeautyEffectOptions } from '..';
import { CapabilityFlags } from '../../foundation';
import { closeAll, makeSlot, openCamera } from '../testing/tracks';
import { AREAS, filmSample, measure, type Area } from '../testing/pictures';
import { BeautyEffectManager } from './beauty-effect-manager';
import { BeautyVideoProcessor } from './beauty-video-processor';

// Set anew for each test, because one of them switches WebGL support off.
beforeEach(() => void Object.assign(CapabilityFlags, { supportWebGL: true, supportRequestFrame: true }));
afterEach(() => {
  closeAll();
  vi.restoreAllMocks();
});

function showSample() {
  const camera = filmSample(160, 120);
  const track = new LocalVideoTrack(camera.track);
  onTestFinished(() => track.close());
  track.play(makeSlot());
  const look = (area: Area) => measure(track.getCurrentFrameData(), area);
  const wall = () => look(AREAS.wall).brightness;
  // The untreated wall has a brightness of 128; the lightened one must pass 145, so the two states
  // can't be confused.
  const untilPlain = () => expect.poll(() => Math.abs(wall() - 128)).toBeLessThan(3);
  const untilLightened = () => expect.poll(wall).toBeGreaterThan(145);
  return { camera, track, look, wall, untilPlain, untilLightened };
}

test('smooths and reddens skin alone, keeps edges, and lightens by the chosen curve', async () => {
  const { track, look, wall, untilPlain, untilLightened } = showSample();
  await untilPlain();
  // Measured before the effect starts, as the reference for the comparisons below.
  const [skin, cloth] = [look(AREAS.skin), look(AREAS.cloth)];
  await track.setBeautyEffect(true, { smoothnessLevel: 1, rednessLevel: 1, lighteningLevel: 1 });
  await untilLightened();
  // A precision of -1 allows a difference of less than 5.
  expect(wall()).toBeCloseTo(160, -1);
  expect(look(AREAS.skin).grain).toBeLessThan(skin.grain / 3);
  expect(look(AREAS.skin).hue).toBeLessThan(skin.hue - 10);
  expect(look(AREAS.cloth).grain).toBeGreaterThan(cloth.grain * 0.9);
  expect(Math.abs(look(AREAS.cloth).hue - cloth.hue)).toBeLessThan(2);
  // The last column of skin, right beside the hair.
  const edge = look([79 / 160, 0.1, 0.5 / 160, 0.3]).brightness;
  // Smoothing that reached across the edge would mix hair into this column and shift its
  // brightness.
  expect(Math.abs(edge - look(AREAS.skin).brightness)).toBeLessThan(6);

  // Only the curve is given; the other levels keep the value 1 from the call before.
  await track.setBeautyEffect(true, { lighteningContrastLevel: 2 });
  await expect.poll(wall).toBeGreaterThan(170);
  await track.setBeautyEffect(true, { lighteningContrastLevel: 0 });
  await expect.poll(wall).toBeLessThan(159);
  await track.setBeautyEffect(false);
  await untilPlain();
}, 60_000);

test('works after calls that were refused or failed, and takes nothing of a refused one', async () => {
  const { track, untilLightened } = showSample();
  for (const bad of [{ smoothnessLevel: 1.5 }, { rednessLevel: NaN }, { lighteningContrastLevel: 3 }]) {
    // The valid lighteningLevel beside each bad option is the bait: if a refused call took it, the
    // light level would drop from 0.35 to 0.1, which untilLightened is there to notice.
    const options = { lighteningLevel: 0, ...bad } as BeautyEffectOptions;
    // NaN is refused as well, because checkOptions turns it into -1 before the range check.
    await expect(track.setBeautyEffect(true, options)).rejects.toMatchObject({ code: 'INVALID_PARAMS' });
  }
  CapabilityFlags.supportWebGL = false;
  // The second call must fail for the same reason, not wait on or reuse the failed start: ending
  // the run clears the stored promise.
  for (let i = 0; i < 2; i++) await expect(track.setBeautyEffect(true)).rejects.toThrow('not support webGL');
  CapabilityFlags.supportWebGL = true;
  await track.setBeautyEffect(true);
  await untilLightened();
  await track.setEnabled(false);
  await expect(track.setBeautyEffect(true)).rejects.toMatchObject({ code: 'TRACK_IS_DISABLED' });
}, 60_000);

test('follows a change of size and a turn, and keeps nothing of the old size on the GPU', async () => {
  const gl = WebGLRenderingContext.prototype;
  // The spies sit on the prototype, so they count for any WebGL context made from here on. The
  // call lists are live, and held subtracts them anew each time.
  const spies = (['Texture', 'Framebuffer', 'Buffer', 'Program', 'Shader'] as const).map((kind) => ({
    made: vi.spyOn(gl, `create${kind}`).mock.calls,
    freed: vi.spyOn(gl, `delete${kind}`).mock.calls,
  }));
  const held = () => spies.map(({ made, freed }) => made.length - freed.length);
  const { camera, track, look, untilLightened } = showSample();
  await track.setBeautyEffect(true);
  const before = held();
  // Neither the old size nor its swap, so the manager frees everything and builds it again; the
  // balance must come out the same.
  camera.resize(240, 180);
  await expect.poll(() => track.getCurrentFrameData().width).toBe(240);
  await untilLightened();
  expect(held()).toEqual(before);

  // The exact swap of 240x180: the canvas keeps its size and shows the picture at 135x180, from
  // about 0.22 to 0.78 of the width.
  camera.resize(180, 240);
  // This strip starts at 0.85 and so lies in the right-hand black bar; the next one, from 0.3 to
  // 0.4, lies inside the picture.
  await expect.poll(() => look([0.85, 0, 0.1, 1]).brightness).toBeLessThan(5);
  expect(look([0.3, 0.1, 0.1, 0.3]).brightness).toBeGreaterThan(180);
  await track.setBeautyEffect(false);
  expect(held()).toEqual([0, 0, 0, 0, 0]);
}, 60_000);

test('the last of quick calls holds, and the effect outlives a camera that was off', async () => {
  const camera = await openCamera();
  // Plain means that the track handed out is the camera's own, not that of a canvas.
  const isPlain = () => camera.getMediaStreamTrack(true) === camera._originMediaStreamTrack;
  await Promise.all([camera.setBeautyEffect(true), camera.setBeautyEffect(false)]);
  expect(isPlain()).toBe(true);
  await Promise.all([true, false, true, true].map((enabled) => camera.setBeautyEffect(enabled)));
  const first = camera.getMediaStreamTrack(true);
  await camera.setEnabled(false);
  await camera.setEnabled(true);
  // The restart makes a new canvas track, and the one from before the pause has ended.
  expect([isPlain(), first.readyState, camera.getMediaStreamTrack(true).readyState]).toEqual([
    false,
    'ended',
    'live',
  ]);
}, 60_000);

async function startProcessor() {
  const { track } = filmSample(32, 24);
  const processor = new BeautyVideoProcessor();
  onTestFinished(() => {
    processor.destroy();
    track.stop();
  });
  await processor.setInput(track);
  // The promise is wrapped in an object because an async function that returned it bare would wait
  // for it, and the tests could not step in during the start.
  return { processor, starting: processor.setBeautyEffectOptions(true, {}) };
}

test('a stop during a start leaves nothing', async () => {
  const { processor, starting } = await startProcessor();
  // Kept now because the stop clears the field, while the element itself must be seen to let go of
  // its stream.
  const { video } = processor;
  // The interrupted start has to resolve too, not reject or hang.
  await Promise.all([processor.setBeautyEffectOptions(false, {}), starting]);
  expect(processor).toMatchObject({ output: undefined, video: undefined, canvas: undefined });
  expect([video?.srcObject, processor.manager.gl]).toEqual([null, undefined]);
});

test('draws while the page is hidden, and asks for nothing after a stop', async () => {
  const render = vi.spyOn(BeautyEffectManager.prototype, 'render');
  const hidden = vi.spyOn(document, 'hidden', 'get');
  const { processor, starting } = await startProcessor();
  await starting;
  const displayFrame = requestAnimationFrame.bind(window);
  const request = vi.spyOn(window, 'requestAnimationFrame').mockReturnValue(0);
  await expect.poll(() => request.mock.calls.length).toBe(1);
  // Forgets the draws made so far, so those counted below come after the page was hidden.
  render.mockClear();
  hidden.mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.poll(() => render.mock.calls.length).toBeGreaterThan(2);

  // Real frames again, so that a loop left over from either run could show itself.
  request.mockImplementation(displayFrame);
  await processor.setBeautyEffectOptions(false, {});
  await processor.setBeautyEffectOptions(true, {});
  await processor.setBeautyEffectOptions(false, {});
  // drawFrame calls addFrame before any of its checks, so even a draw that would skip the picture
  // is noticed.
  const frames = vi.spyOn(processor.overloadDetector, 'addFrame');
  document.dispatchEvent(new Event('visibilitychange'));
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(frames).not.toHaveBeenCalled();
}, 60_000);

test('gives the plain picture back when the GPU is lost', async () => {
  const { processor, starting } = await startProcessor();
  await starting;
  // The loss is reported by an event, which makes the processor stop the effect; hence the poll.
  processor.manager.gl!.getExtension('WEBGL_lose_context')!.loseContext();
  await expect.poll(() => processor.output).toBeUndefined();
}, 60_000);
