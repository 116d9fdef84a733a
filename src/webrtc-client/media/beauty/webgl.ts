import { ErrorCode, OrvanaRTCError } from '../../foundation';

const webGLError = (message: string) => new OrvanaRTCError(ErrorCode.WEBGL_INTERNAL_ERROR, message);

/** A context that is lost or out of memory gives null instead of what it was asked to make. */
export function made<T>(object: T | null | undefined, complaint: string): T {
  if (!object) throw webGLError(complaint);
  return object;
}

/** Leaves the texture bound. Frames have any size, and WebGL 1 can repeat only powers of two. */
export function createTexture(gl: WebGLRenderingContext, complaint: string): WebGLTexture {
  const texture = made(gl.createTexture(), complaint);
  gl.bindTexture(gl.TEXTURE_2D, texture);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.LINEAR);
  return texture;
}

/** The first source is the vertex stage. One that doesn't compile fails the linking, with its own log. */
export function createWebGLProgram(gl: WebGLRenderingContext, sources: string[]): WebGLProgram {
  const complaint = 'can not create webgl program';
  const program = made(gl.createProgram(), complaint);
  const stages = sources.map((source, i) => {
    const stage = made(gl.createShader(i ? gl.FRAGMENT_SHADER : gl.VERTEX_SHADER), complaint);
    gl.shaderSource(stage, source);
    gl.compileShader(stage);
    gl.attachShader(program, stage);
    return stage;
  });
  gl.linkProgram(program);
  const log = gl.getProgramParameter(program, gl.LINK_STATUS)
    ? undefined
    : [gl.getProgramInfoLog(program), ...stages.map((stage) => gl.getShaderInfoLog(stage))].join('');
  // They live on as long as the program does.
  for (const stage of stages) gl.deleteShader(stage);
  if (log === undefined) return program;
  gl.deleteProgram(program);
  throw webGLError(`error in program linking:${log}`);
}
