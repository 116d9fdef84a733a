/*
 * Runs video frames through a chain of WebGL filters and shows the result on a canvas. init builds
 * the textures, targets and filters for one frame size, and render uploads a frame, picks the
 * targets that fit it and draws. A new size leads back through init, while a mere quarter turn
 * uses targets made in advance. The levels live on the manager as well as in the filters, so they
 * outlast each rebuild.
 */
import { CapabilityFlags, ErrorCode, logger, OrvanaRTCError } from '../../foundation';
import { BeautyFilterBase, DenoiseFilter, LightenRednessFilter, type FilterLevels } from './filters';
import { SMOOTHING } from './shaders';
import { createTexture, made } from './webgl';

/** A flat picture that fills its canvas needs none of them. */
const CONTEXT_OPTIONS: WebGLContextAttributes = { alpha: false, antialias: false, depth: false };

/** Index of the first of the two targets that take a frame turned by a quarter. */
const TURNED = 2;

/**
 * Draws one video frame at a time onto a canvas: copied, smoothed three times, lightened and reddened.
 * The passes take turns at two targets, each reading what the one before has drawn.
 */
export class BeautyEffectManager {
  gl?: WebGLRenderingContext;
  canvas?: HTMLCanvasElement;
  /** In the order of the passes. */
  programs: BeautyFilterBase[] = [];
  enableBeauty = false;
  /**
   * Levels are in the filters' own scale: BeautyVideoProcessor turns a smoothness of 0.5 into 10 *
   * 0.5 = 5, and a lightening of 0.7 into 0.7 / 2 = 0.35.
   */
  denoiseLevel = 5;
  lightLevel = 0.35;
  rednessLevel = 0.5;
  lighteningContrastLevel = 1;
  private inputTexture?: WebGLTexture;
  private outputTextures: WebGLTexture[] = [];
  private fbos: WebGLFramebuffer[] = [];
  /**
   * The size given to the last init, which the upright targets have; the turned ones have it
   * swapped.
   */
  private originalFrameWidth = 0;
  private originalFrameHeight = 0;

  init(width: number, height: number, canvas: HTMLCanvasElement): void {
    if (!CapabilityFlags.supportWebGL)
      throw new OrvanaRTCError(ErrorCode.NOT_SUPPORTED, 'your browser is not support webGL');
    // Runs while gl still names the old context. A canvas gives the same context every time, so
    // objects from an earlier init would otherwise stay on the GPU.
    this.release();
    const context = canvas.getContext('webgl', CONTEXT_OPTIONS);
    const gl = made(context, 'can not get webgl context');
    // Set before the first step that can fail, since release does nothing without it and could not
    // free a half-built set.
    this.gl = gl;
    this.canvas = canvas;
    try {
      this.inputTexture = createTexture(gl, 'can not find input texture');
      this.createTargets(gl, width, height);
      this.createFilters(gl, this.inputTexture, width, height);
    } catch (error) {
      this.release();
      throw error;
    }
  }

  render(video: HTMLVideoElement): void {
    const { canvas } = this;
    if (!this.gl || !canvas) return logger.warning('video effect manager is not init!');
    const { videoWidth: width, videoHeight: height } = video;
    const { originalFrameWidth: oldWidth, originalFrameHeight: oldHeight } = this;
    if (width === oldWidth && height === oldHeight) return this.draw(this.gl, video, 0);
    // After an init with 640x480, a 480x640 frame lands here and needs no rebuild. A square frame
    // has already matched above.
    if (width === oldHeight && height === oldWidth) return this.draw(this.gl, video, TURNED);
    logger.debug(`beauty effect: resolution changed ${oldWidth}x${oldHeight} -> ${width}x${height}`);
    // Checked before init, so a video that has no picture for a moment doesn't cost the existing
    // targets.
    if (!width || !height) return logger.debug('beauty effect: skip 0 resolution frame');
    for (const element of [canvas, video]) Object.assign(element, { width, height });
    this.init(width, height, canvas);
    this.draw(this.gl, video, 0);
  }

  /** Off, frames are only copied. */
  setEnableBeauty(flag: boolean): void {
    this.enableBeauty = Boolean(flag);
  }

  setDenoiseLevel(denoiseLevel: number): void {
    this.setLevels({ denoiseLevel });
  }

  setLightLevel(lightLevel: number): void {
    this.setLevels({ lightLevel });
  }

  setRednessLevel(rednessLevel: number): void {
    this.setLevels({ rednessLevel });
  }

  setContrastLevel(lighteningContrastLevel: number): void {
    this.setLevels({ lighteningContrastLevel });
  }

  setSize(width: number, height: number): void {
    for (const filter of this.tunable) filter.setSize(width, height);
  }

  /** Frees what lies on the GPU. The canvas and the levels stay. */
  release(): void {
    const { gl } = this;
    if (!gl) return;
    gl.useProgram(null);
    // splice empties the list as it hands over the items, so a second release finds nothing to
    // free twice.
    for (const filter of this.programs.splice(0)) filter.release();
    for (const fbo of this.fbos.splice(0)) gl.deleteFramebuffer(fbo);
    for (const texture of this.outputTextures.splice(0)) gl.deleteTexture(texture);
    gl.deleteTexture(this.inputTexture ?? null);
    // Without gl, render only logs a warning until the next init.
    this.gl = this.inputTexture = undefined;
  }

  private get tunable(): DenoiseFilter[] {
    return this.programs.filter((filter) => filter instanceof DenoiseFilter);
  }

  private setLevels(levels: Partial<FilterLevels>): void {
    // Before init there are no filters, and only the fields below change; createFilters passes
    // them on later.
    for (const filter of this.tunable) filter.setParameters(levels);
    Object.assign(this, levels);
  }

  private createTargets(gl: WebGLRenderingContext, width: number, height: number): void {
    // Two upright targets, then two turned ones, which is why TURNED is 2.
    for (const isTurned of [false, false, true, true]) {
      const texture = createTexture(gl, 'create texture failed');
      this.outputTextures.push(texture);
      const [across, down] = isTurned ? [height, width] : [width, height];
      // Reserves storage without filling it. It acts on the bound texture, so createTexture has to
      // leave the new one bound.
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, across, down, 0, gl.RGBA, gl.UNSIGNED_BYTE, null);
      const fbo = made(gl.createFramebuffer(), 'create frame buffer failed');
      this.fbos.push(fbo);
      gl.bindFramebuffer(gl.FRAMEBUFFER, fbo);
      gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0);
    }
    this.originalFrameWidth = width;
    this.originalFrameHeight = height;
  }

  private createFilters(gl: WebGLRenderingContext, input: WebGLTexture, width: number, height: number): void {
    // Must stay first: draw uses it alone when beauty is off, and again to bring the result onto
    // the canvas.
    this.programs.push(new BeautyFilterBase(gl));
    for (const kernel of SMOOTHING) this.programs.push(new DenoiseFilter(gl, kernel, width, height));
    this.programs.push(new LightenRednessFilter(gl, input, width, height));
    for (const filter of this.tunable) filter.setParameters(this);
  }

  private draw(gl: WebGLRenderingContext, video: HTMLVideoElement, firstTarget: number): void {
    const { videoWidth: width, videoHeight: height } = video;
    // Repeated for each frame, because a turned frame swaps the sides without a new init.
    this.setSize(width, height);
    gl.viewport(0, 0, width, height);
    gl.bindTexture(gl.TEXTURE_2D, this.inputTexture!);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, video);
    const passes = this.enableBeauty ? this.programs : this.programs.slice(0, 1);
    for (const [n, filter] of passes.entries()) {
      // With five passes the targets are 0, 1, 0, 1, 0, or 2, 3, 2, 3, 2 for a turned frame. A
      // pass must not draw into the texture it reads.
      const target = firstTarget + (n % 2);
      filter.draw(this.fbos[target]!);
      // Makes this result the input of the next pass, or of the final copy to the canvas.
      gl.bindTexture(gl.TEXTURE_2D, this.outputTextures[target]!);
    }
    this.fitIntoCanvas(gl, width, height);
    this.programs[0]!.draw(null);
  }

  /** The canvas keeps its size for a turned frame, which is shown whole, between black bars. */
  private fitIntoCanvas(gl: WebGLRenderingContext, width: number, height: number): void {
    const { originalFrameWidth: across, originalFrameHeight: down } = this;
    // For a 180x240 frame on a 240x180 canvas the scale is min(240 / 180, 180 / 240) = 0.75, so
    // the picture is 135x180 and starts 52.5 from the left. An upright frame gets scale 1 and
    // fills the canvas.
    const scale = Math.min(across / width, down / height);
    gl.viewport((across - width * scale) / 2, (down - height * scale) / 2, width * scale, height * scale);
  }
}
