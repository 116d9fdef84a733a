import { CapabilityFlags } from '../../src/webrtc-client/foundation';
import { BeautyEffectManager } from '../../src/webrtc-client/media/beauty/beauty-effect-manager';

const WARM_UP = 10;

/** Ms for each of so many frames of the camera, until the GPU has finished it; and who drew them. */
export async function run(width: number, height: number, count: number) {
  CapabilityFlags.supportWebGL = true;
  const video = Object.assign(document.createElement('video'), { muted: true });
  video.srcObject = await navigator.mediaDevices.getUserMedia({ video: { width, height } });
  await video.play();
  const manager = new BeautyEffectManager();
  manager.setEnableBeauty(true);
  manager.init(width, height, Object.assign(document.createElement('canvas'), { width, height }));
  const gl = manager.gl!;
  const frames = [];
  for (let i = 0; i < WARM_UP + count; i++) {
    await new Promise(requestAnimationFrame);
    const start = performance.now();
    manager.render(video);
    const script = performance.now() - start;
    // Only a read waits for what was drawn.
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
    frames.push({ script, whole: performance.now() - start });
  }
  const renderer = gl.getExtension('WEBGL_debug_renderer_info')?.UNMASKED_RENDERER_WEBGL ?? gl.RENDERER;
  return { frames: frames.slice(WARM_UP), renderer: String(gl.getParameter(renderer)) };
}
