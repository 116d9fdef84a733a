/** Textures have their first row at the bottom, a canvas at the top: only the last draw flips. */
export const VERTEX = `
attribute vec2 a_position;
attribute vec2 a_texCoord;
uniform float u_flipY;
varying vec2 v_texCoord;

void main() {
  gl_Position = vec4((a_position * 2.0 - 1.0) * vec2(1.0, u_flipY), 0.0, 1.0);
  v_texCoord = a_texCoord;
}`;

const HEAD = `
precision highp float;
uniform sampler2D u_image;
varying vec2 v_texCoord;`;

export const BASE = `${HEAD}
void main() {
  gl_FragColor = vec4(texture2D(u_image, v_texCoord).rgb, 1.0);
}`;

type Tap = [x: number, y: number, weight: number];

/**
 * Each pixel becomes the mean of those neighbours that look like it. One whose colour lies further off
 * than the reach counts for nothing, so an eyelid never bleeds into the cheek. Taps are given in pixels
 * of a frame of 480 lines and spread with larger ones, as the face does; each stands for its opposite too.
 */
const smoothing = (taps: Tap[]): string => `${HEAD}
uniform vec2 u_singleStepOffset;
uniform float u_denoiseLevel;

vec4 neighbour(vec2 offset, vec3 centre, float strictness) {
  vec3 colour = texture2D(u_image, v_texCoord + offset).rgb;
  vec3 difference = colour - centre;
  float likeness = max(0.0, 1.0 - dot(difference, difference) * strictness);
  return vec4(colour, 1.0) * likeness * likeness;
}

vec4 pair(vec2 offset, vec3 centre, float strictness) {
  return neighbour(offset, centre, strictness) + neighbour(-offset, centre, strictness);
}

void main() {
  float lines = 1.0 / max(u_singleStepOffset.x, u_singleStepOffset.y);
  vec2 stride = u_singleStepOffset * max(1.0, lines / 480.0);
  vec3 centre = texture2D(u_image, v_texCoord).rgb;
  // On dark skin, blemishes and edges are both smaller differences.
  float reach = pow(u_denoiseLevel, 0.65) * (0.012 + 0.1 * dot(centre, vec3(0.299, 0.587, 0.114)));
  float strictness = 1.0 / (reach * reach);
  vec4 sum = vec4(centre, 1.0);
  ${taps.map(([x, y, weight]) => `sum += float(${weight}) * pair(stride * vec2(${x}, ${y}), centre, strictness);`).join('\n  ')}
  gl_FragColor = vec4(sum.rgb / sum.a, 1.0);
}`;

/** A tap between two pixels reads both for the price of one. */
const LINE: [distance: number, weight: number][] = [
  [1.5, 1.8],
  [3.5, 1.4],
  [5.5, 0.8],
];

/** Across, down, and then aslant against the streaks that the first two leave along slanting edges. */
export const SMOOTHING = [
  smoothing(LINE.map(([distance, weight]) => [distance, 0, weight])),
  smoothing(LINE.map(([distance, weight]) => [0, distance, weight])),
  smoothing([
    [1.5, 1.5, 1],
    [1.5, -1.5, 1],
  ]),
];

/**
 * Skin takes the smoothed picture, with a little of its own grain so that it doesn't look like wax;
 * everything else keeps the camera's. Then all is lightened, and the hues of skin turn towards red.
 */
export const LIGHTEN_REDNESS = `${HEAD}
uniform sampler2D u_originImage;
uniform sampler2D lighten_lut;
uniform float u_denoiseLevel, light, redness;
uniform float skin_he_min, skin_hc_min, skin_hc_axis, skin_hc_max, skin_he_max;
uniform float facts_rotate_le, facts_rotate_c, facts_rotate_ge;

const mat3 TO_YCC = mat3(0.299, -0.168736, 0.5, 0.587, -0.331264, -0.418688, 0.114, 0.5, -0.081312);
const mat3 TO_RGB = mat3(1.0, 1.0, 1.0, 0.0, -0.344136, 1.772, 1.402, -0.714136, 0.0);

float turnOf(float hue) {
  if (hue <= skin_he_min || hue >= skin_he_max) return 0.0;
  if (hue < skin_hc_min) return facts_rotate_le * (hue - skin_he_min);
  if (hue > skin_hc_max) return facts_rotate_ge * (hue - skin_he_max);
  return facts_rotate_c * (skin_hc_axis - hue);
}

void main() {
  vec3 smoothed = TO_YCC * texture2D(u_image, v_texCoord).rgb;
  vec3 origin = TO_YCC * texture2D(u_originImage, v_texCoord).rgb;

  // Grey has no hue, and the angle of nothing is not defined.
  float hue = atan(smoothed.z, smoothed.y - 0.00001);
  float saturation = length(smoothed.yz);
  float skin = smoothstep(skin_he_min - 0.25, skin_he_min, hue)
    * (1.0 - smoothstep(skin_hc_max - 0.35, skin_he_max, hue))
    * smoothstep(0.01, 0.035, saturation)
    * (1.0 - smoothstep(0.22, 0.32, saturation));

  vec3 colour = mix(origin, smoothed, skin * 0.9 * sqrt(u_denoiseLevel / 10.0));
  float lifted = texture2D(lighten_lut, vec2((colour.x * 255.0 + 0.5) / 256.0, 0.5)).r;
  colour.x = mix(colour.x, lifted, 2.0 * light);

  float turn = skin * turnOf(hue);
  colour.yz = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * colour.yz * (1.0 + 0.1 * redness * skin);
  gl_FragColor = vec4(TO_RGB * colour, 1.0);
}`;
