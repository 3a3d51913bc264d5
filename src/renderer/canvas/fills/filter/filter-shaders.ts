/** A picture as letters, as black and white points, or as dots of ink. */

export const VERTEX_SHADER = `
attribute vec2 a_position;
varying vec2 v_uv;
void main() {
  v_uv = (a_position + 1.0) / 2.0;
  gl_Position = vec4(a_position, 0.0, 1.0);
}
`

/**
 * The number goes to the fragment shader as u_effect, whose main compares it with the same
 * literals, so both places must change together. There 0 draws the picture unfiltered, and
 * whatever is not 0, 1 or 2 ends as halftone.
 */
export const IMAGE_FILTER_EFFECT_IDS = { ascii: 1, dither: 2, halftone: 3 } as const

/** From the darkest to the brightest. */
export const ASCII_RAMP = '@%#*+=-:. '

/**
 * The three effects work on gl_FragCoord, so cells are measured in canvas pixels. For letters,
 * value stops at 0.999 so that floor(value * 10.0) is at most 9, the last of ten glyphs: a
 * brightness of 0.5 stays 0.5 at whatever contrast and picks glyph 5, '='. The 10.0 has to equal
 * the length of ASCII_RAMP. In dither a threshold of 0.5 leaves the brightness as it is, and a
 * higher one darkens. In halftone the root makes the ink's area follow the darkness: brightness
 * 0.75 gives half the radius, a quarter of the area.
 */
export const FRAGMENT_SHADER = `
precision highp float;
varying vec2 v_uv;
uniform sampler2D u_image;
uniform sampler2D u_glyphs;
uniform vec2 u_crop_start;
uniform vec2 u_crop_end;
uniform vec2 u_resolution;
uniform int u_effect;
uniform float u_ascii_cell_size;
uniform float u_ascii_contrast;
uniform float u_dither_cell_size;
uniform float u_dither_threshold;
uniform float u_halftone_dot_size;
uniform float u_halftone_dot_radius;
uniform float u_flip_x;
uniform float u_flip_y;

vec4 sampleImage(vec2 uv) {
  vec2 flipped = mix(uv, 1.0 - uv, vec2(u_flip_x, u_flip_y));
  return texture2D(u_image, mix(u_crop_start, u_crop_end, clamp(flipped, 0.0, 1.0)));
}

float brightness(vec4 color) {
  return dot(color.rgb, vec3(0.299, 0.587, 0.114));
}

vec4 ascii(vec2 point) {
  vec2 cell = vec2(u_ascii_cell_size, u_ascii_cell_size * 1.5);
  vec4 color = sampleImage((floor(point / cell) + 0.5) * cell / u_resolution);
  float value = clamp((brightness(color) - 0.5) * u_ascii_contrast + 0.5, 0.0, 0.999);
  vec2 inCell = mod(point, cell);
  vec2 glyph = vec2((inCell.x + floor(value * 10.0) * cell.x) / (10.0 * cell.x), inCell.y / cell.y);
  return vec4(vec3(1.0 - texture2D(u_glyphs, glyph).a), color.a);
}

// The places at which the cells of a four by four square turn white, one after the other.
float ditherStep(vec2 cell) {
  float x = mod(cell.x, 4.0);
  float y = mod(cell.y, 4.0);
  vec4 row = y < 1.0 ? vec4(0.0, 8.0, 2.0, 10.0)
    : y < 2.0 ? vec4(12.0, 4.0, 14.0, 6.0)
    : y < 3.0 ? vec4(3.0, 11.0, 1.0, 9.0)
    : vec4(15.0, 7.0, 13.0, 5.0);
  return (x < 1.0 ? row.x : x < 2.0 ? row.y : x < 3.0 ? row.z : row.w) / 16.0;
}

vec4 dither(vec2 point) {
  vec4 color = sampleImage(v_uv);
  float value = clamp(brightness(color) - u_dither_threshold + 0.5, 0.0, 1.0);
  return vec4(vec3(step(ditherStep(floor(point / u_dither_cell_size)), value)), color.a);
}

vec4 halftone(vec2 point) {
  vec2 cell = floor(point / u_halftone_dot_size);
  vec4 color = sampleImage((cell + 0.5) * u_halftone_dot_size / u_resolution);
  float radius = u_halftone_dot_radius * sqrt(1.0 - clamp(brightness(color), 0.0, 1.0));
  float distance = length(fract(point / u_halftone_dot_size) - 0.5);
  return vec4(distance <= radius ? color.rgb : vec3(1.0), color.a);
}

void main() {
  vec2 point = gl_FragCoord.xy;
  if (u_effect == 0) gl_FragColor = sampleImage(v_uv);
  else if (u_effect == 1) gl_FragColor = ascii(point);
  else if (u_effect == 2) gl_FragColor = dither(point);
  else gl_FragColor = halftone(point);
}
`
