/*
 * Draws a frame through WebGL programs, one pass per object, to smooth, lighten and redden skin. A
 * caller binds the input image to texture unit 0 and calls `draw`, which selects the program,
 * points it at the vertices, lets the subclass chain fill in the uniforms and then renders to a
 * framebuffer or the canvas. Levels are kept on the objects between draws, so a change shows from
 * the next draw on. The passes share the state of one context, so whatever a pass needs is set
 * again at each draw, and unit 0 is left active.
 */
import { rednessFigures } from './redness';
import { BASE, LIGHTEN_REDNESS, VERTEX } from './shaders';
import { beautyToneCurves, CURVE_LENGTH } from './tone-curves';
import { createTexture, createWebGLProgram, made } from './webgl';

/** The whole frame as two triangles. */
const SQUARE = new Float32Array([0, 0, 1, 0, 0, 1, 0, 1, 1, 0, 1, 1]);

/** Texture units. On unit 0 each pass finds what the one before it has drawn. */
const ORIGIN_UNIT = 2;
const CURVE_UNIT = 3;

/**
 * `lightLevel` 0 leaves brightness alone and 0.5 applies the tone curve in full, as the shader
 * doubles it. `lighteningContrastLevel` picks a curve and must be 0, 1 or 2.
 */
export interface FilterLevels {
  denoiseLevel: number;
  lightLevel: number;
  rednessLevel: number;
  lighteningContrastLevel: number;
}

/** One pass over the frame. Without a kernel of its own it copies. */
export class BeautyFilterBase {
  readonly program: WebGLProgram;
  private readonly attributes: { location: number; buffer: WebGLBuffer }[];
  private readonly uniforms = new Map<string, WebGLUniformLocation | null>();

  constructor(
    protected readonly gl: WebGLRenderingContext,
    readonly kernel = BASE,
  ) {
    this.program = createWebGLProgram(gl, [VERTEX, kernel]);
    // Both attributes get the same corners: 0 to 1 is already the range of texture coordinates,
    // and the vertex stage stretches positions to -1 to 1.
    this.attributes = ['a_position', 'a_texCoord'].map((name) => {
      const buffer = gl.createBuffer();
      gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
      gl.bufferData(gl.ARRAY_BUFFER, SQUARE, gl.STATIC_DRAW);
      return { location: gl.getAttribLocation(this.program, name), buffer };
    });
  }

  /** Without a target onto the canvas, whose rows run the other way. */
  draw(target: WebGLFramebuffer | null): void {
    const { gl } = this;
    // Must come before the uniforms, which go to the program in use.
    gl.useProgram(this.program);
    for (const { location, buffer } of this.attributes) {
      gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
      gl.enableVertexAttribArray(location);
      gl.vertexAttribPointer(location, 2, gl.FLOAT, false, 0, 0);
    }
    this.setUniforms();
    // After `setUniforms`, which has just put the value back to 1.
    if (!target) gl.uniform1f(this.uniform('u_flipY'), -1);
    gl.bindFramebuffer(gl.FRAMEBUFFER, target);
    gl.clearColor(0, 0, 0, 1);
    gl.clear(gl.COLOR_BUFFER_BIT);
    gl.drawArrays(gl.TRIANGLES, 0, SQUARE.length / 2);
  }

  setUniforms(): void {
    this.gl.uniform1f(this.uniform('u_flipY'), 1);
  }

  release(): void {
    for (const { buffer } of this.attributes) this.gl.deleteBuffer(buffer);
    this.gl.deleteProgram(this.program);
  }

  protected uniform(name: string): WebGLUniformLocation | null {
    // `has` rather than a look at the value, so that a null location is remembered too. WebGL
    // ignores a value set on null, as happens with `u_singleStepOffset` in the last pass, whose
    // shader lacks it.
    if (!this.uniforms.has(name)) this.uniforms.set(name, this.gl.getUniformLocation(this.program, name));
    return this.uniforms.get(name) ?? null;
  }
}

/** A pass that looks at a pixel's neighbours. */
export class DenoiseFilter extends BeautyFilterBase {
  denoiseLevel = 5;
  xOffset = 0;
  yOffset = 0;

  constructor(gl: WebGLRenderingContext, kernel: string, width: number, height: number) {
    super(gl, kernel);
    this.setSize(width, height);
  }

  setParameters({ denoiseLevel }: Partial<FilterLevels>): void {
    // A level of 0 is taken over; only an absent one keeps the old.
    this.denoiseLevel = denoiseLevel ?? this.denoiseLevel;
  }

  setSize(width: number, height: number): void {
    // One pixel in texture coordinates. The shader derives its stride from it: 1280 by 720 gives
    // 720 lines, so taps lie 720 / 480 = 1.5 times as far apart.
    this.xOffset = 1 / width;
    this.yOffset = 1 / height;
  }

  override setUniforms(): void {
    super.setUniforms();
    this.gl.uniform2f(this.uniform('u_singleStepOffset'), this.xOffset, this.yOffset);
    this.gl.uniform1f(this.uniform('u_denoiseLevel'), this.denoiseLevel);
  }
}

/** The last pass, which sees the camera's frame beside the smoothed one. */
export class LightenRednessFilter extends DenoiseFilter {
  lightLevel = 0;
  rednessLevel = 0;
  private figures = rednessFigures(0);
  private lutTexture: WebGLTexture | null = null;

  constructor(
    gl: WebGLRenderingContext,
    private readonly inputTexture: WebGLTexture,
    width: number,
    height: number,
  ) {
    super(gl, LIGHTEN_REDNESS, width, height);
    // Only after `super`, since the field initialisers run then and would reset the texture to
    // null.
    this.init();
  }

  init(): void {
    this.lutTexture ??= createTexture(this.gl, 'create lut texture failed');
    this.updateLut(0);
  }

  override setParameters(levels: Partial<FilterLevels>): void {
    super.setParameters(levels);
    const { lightLevel, rednessLevel, lighteningContrastLevel } = levels;
    this.lightLevel = lightLevel ?? this.lightLevel;
    if (rednessLevel !== undefined) this.updateRedness(rednessLevel);
    if (lighteningContrastLevel !== undefined) this.updateLut(lighteningContrastLevel);
  }

  updateRedness(level: number): void {
    this.rednessLevel = level;
    this.figures = rednessFigures(level);
  }

  /**
   * Throws for a level without a curve before the texture is touched. It binds to the active unit,
   * so the input image has to be bound again before the next `draw`.
   */
  updateLut(level: number): void {
    const { gl } = this;
    const curve = made(beautyToneCurves[level], `invalid ylut_table value:${level}`);
    gl.bindTexture(gl.TEXTURE_2D, this.lutTexture);
    // One byte per brightness in a single row: at level 0 the texel 128 holds 156.
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.LUMINANCE, CURVE_LENGTH, 1, 0, gl.LUMINANCE, gl.UNSIGNED_BYTE, curve);
  }

  override setUniforms(): void {
    super.setUniforms();
    // The keys are the names of uniforms in the shader; a renamed one would be dropped silently.
    const values = { light: this.lightLevel, redness: this.rednessLevel, ...this.figures };
    for (const [name, value] of Object.entries(values)) this.gl.uniform1f(this.uniform(name), value);
    this.bind('u_originImage', ORIGIN_UNIT, this.inputTexture);
    this.bind('lighten_lut', CURVE_UNIT, this.lutTexture);
  }

  /**
   * The input texture belongs to the caller and stays.
   */
  override release(): void {
    super.release();
    this.gl.deleteTexture(this.lutTexture);
  }

  private bind(name: string, unit: number, texture: WebGLTexture | null): void {
    const { gl } = this;
    gl.activeTexture(gl.TEXTURE0 + unit);
    gl.bindTexture(gl.TEXTURE_2D, texture);
    // A sampler takes the bare number of the unit, 2 or 3, not the `TEXTURE0` constant plus it.
    gl.uniform1i(this.uniform(name), unit);
    gl.activeTexture(gl.TEXTURE0);
  }
}
