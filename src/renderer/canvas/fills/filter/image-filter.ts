/*
 * Draws an image shape through a WebGL shader and copies the result into a 2D canvas or a PNG data
 * URL. A picture is loaded, cut to its crop, uploaded as a texture, drawn over two triangles on
 * one shared canvas, and copied from there at once. The context, the program and the glyph texture
 * outlive a drawing, while the picture's texture is made and deleted within it. Texture unit 0
 * belongs to the picture and unit 1 to the glyphs, and the order of calls keeps them apart.
 */
import type { TLImageShape } from 'tldraw'
import { type ImageFilter, readImageFilterSettings } from '../../../../shared/canvas/shape-style.ts'
import { ASCII_RAMP, FRAGMENT_SHADER, IMAGE_FILTER_EFFECT_IDS, VERTEX_SHADER } from './filter-shaders.ts'

export type DrawnImageFilter = Exclude<ImageFilter, 'none'>

const LARGEST_SIDE = 2048
const GLYPH_WIDTH = 8
const GLYPH_HEIGHT = 12

function requireValue<Value>(value: Value | null | undefined, message: string): Value {
  // Only null and undefined are refused; 0, false and an empty string pass through.
  if (value === null || value === undefined) throw new Error(message)
  return value
}

/** In device pixels. */
export function filterCanvasSize({ h, w }: { h: number; w: number }, devicePixelRatio = 1) {
  const ratio = Math.min(devicePixelRatio, 2)
  // Both sides shrink by one factor, so the proportions stay. A shape of 3000 by 1500 at ratio 2
  // would need 6000 by 3000 and gets 2048 by 1024.
  const scale = Math.min(1, LARGEST_SIDE / Math.max(w * ratio, h * ratio))
  // A side of zero or a very thin one still gets one pixel, since nothing can be drawn on a canvas
  // without area.
  const pixels = (side: number) => Math.max(1, Math.round(side * ratio * scale))
  return { height: pixels(h), width: pixels(w) }
}

interface Renderer {
  canvas: HTMLCanvasElement
  gl: WebGLRenderingContext
  program: WebGLProgram
}

/** The browser keeps few contexts, and blanks the oldest for a new one: all pictures are drawn in this. */
let shared: Renderer | undefined

function renderer(): Renderer {
  // With a lost context its program, buffer and textures are gone too, so everything is built
  // anew, not just the context.
  if (!shared || shared.gl.isContextLost()) shared = createRenderer()
  return shared
}

function createRenderer(): Renderer {
  const canvas = document.createElement('canvas')
  // The shader writes colours that are not multiplied by their alpha, and premultipliedAlpha has
  // to say so, or half transparent pixels would come out too bright.
  const options = { alpha: true, antialias: false, premultipliedAlpha: false, preserveDrawingBuffer: true }
  const gl = requireValue(
    canvas.getContext('webgl', options) as WebGLRenderingContext | null,
    'WebGL is not available.',
  )
  const program = createFilterProgram(gl)
  // biome-ignore lint/correctness/useHookAtTopLevel: WebGL has its own word for it
  gl.useProgram(program)
  const buffer = requireValue(gl.createBuffer(), 'Unable to allocate WebGL buffer.')
  gl.bindBuffer(gl.ARRAY_BUFFER, buffer)
  // Two triangles that cover the whole of clip space from -1 to 1, which the vertex shader turns
  // into 0 to 1. These are the six points that drawArrays asks for.
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 1, -1, -1, 1, -1, 1, 1, -1, 1, 1]), gl.STATIC_DRAW)
  const position = gl.getAttribLocation(program, 'a_position')
  gl.enableVertexAttribArray(position)
  gl.vertexAttribPointer(position, 2, gl.FLOAT, false, 0, 0)
  // Canvases and images begin at the top, texture coordinates at the bottom. The setting stays
  // with the context, so it has to come before the glyphs and holds for each picture after them.
  gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, true)
  // The glyphs are bound to unit 1 and stay there for as long as the context lives.
  gl.activeTexture(gl.TEXTURE1)
  createTexture(gl, createGlyphAtlas(), gl.NEAREST, 'Unable to create glyph texture.')
  return { canvas, gl, program }
}

function createFilterProgram(gl: WebGLRenderingContext): WebGLProgram {
  const program = requireValue(gl.createProgram(), 'Unable to create WebGL program.')
  const shaders = [
    compileShader(gl, gl.VERTEX_SHADER, VERTEX_SHADER),
    compileShader(gl, gl.FRAGMENT_SHADER, FRAGMENT_SHADER),
  ]
  for (const shader of shaders) gl.attachShader(program, shader)
  gl.linkProgram(program)
  // A shader that is still attached is only marked here and goes when the program does, so a
  // linked program keeps working.
  for (const shader of shaders) gl.deleteShader(shader)
  if (gl.getProgramParameter(program, gl.LINK_STATUS)) return program
  const log = gl.getProgramInfoLog(program)
  gl.deleteProgram(program)
  throw new Error(log || 'Unknown program error.')
}

function compileShader(gl: WebGLRenderingContext, type: number, source: string): WebGLShader {
  const shader = requireValue(gl.createShader(type), 'Unable to create WebGL shader.')
  gl.shaderSource(shader, source)
  gl.compileShader(shader)
  if (gl.getShaderParameter(shader, gl.COMPILE_STATUS)) return shader
  const log = gl.getShaderInfoLog(shader)
  gl.deleteShader(shader)
  throw new Error(log || 'Unknown shader error.')
}

function createTexture(
  gl: WebGLRenderingContext,
  source: TexImageSource,
  filter: number,
  message: string,
): WebGLTexture {
  const texture = requireValue(gl.createTexture(), message)
  // Binds to whichever unit is active, so the caller has to choose the unit first.
  gl.bindTexture(gl.TEXTURE_2D, texture)
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, filter)
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, filter)
  // WebGL 1 samples a picture whose sides are not powers of two only when it is clamped and has no
  // mipmap filter. The glyph strip of 80 by 12 is such a one.
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE)
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE)
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, source)
  return texture
}

function createGlyphAtlas(): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = ASCII_RAMP.length * GLYPH_WIDTH
  canvas.height = GLYPH_HEIGHT
  const context = requireValue(canvas.getContext('2d'), 'Unable to create glyph canvas.')
  context.fillStyle = 'white'
  context.font = 'bold 12px monospace'
  context.textBaseline = 'top'
  // Each letter starts at a multiple of 8, in the order of the ramp: '=' has index 5 and stands at
  // 40. The shader finds it by the same reckoning.
  for (const [index, glyph] of [...ASCII_RAMP].entries()) context.fillText(glyph, index * GLYPH_WIDTH, 0)
  return canvas
}

function cropImageForFilter(image: HTMLImageElement, { props }: TLImageShape): TexImageSource {
  const { crop } = props
  const { naturalHeight, naturalWidth } = image
  const { bottomRight, topLeft } = crop ?? { bottomRight: { x: 1, y: 1 }, topLeft: { x: 0, y: 0 } }
  // The crop is given in fractions of the picture: from 0.25 to 0.75 of 4000 pixels leaves 2000.
  const width = naturalWidth * (bottomRight.x - topLeft.x)
  const height = naturalHeight * (bottomRight.y - topLeft.y)
  const scale = Math.min(1, LARGEST_SIDE / Math.max(width, height))
  // An uncropped picture within the limit is uploaded as it is, without a detour through a canvas.
  if (!crop && scale === 1) return image
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(width * scale))
  canvas.height = Math.max(1, Math.round(height * scale))
  const context = requireValue(canvas.getContext('2d'), 'Unable to crop image texture.')
  const [x, y] = [naturalWidth * topLeft.x, naturalHeight * topLeft.y]
  context.drawImage(image, x, y, width, height, 0, 0, canvas.width, canvas.height)
  return canvas
}

export interface FilteredImage {
  filter: DrawnImageFilter
  shape: TLImageShape
}

/** Draws the picture of a shape into a canvas, which gets the size that it needs. */
export function renderImageFilter({
  canvas,
  filter,
  image,
  shape,
}: FilteredImage & { canvas: HTMLCanvasElement; image: HTMLImageElement }): void {
  const { canvas: stage, gl, program } = renderer()
  const { height, width } = filterCanvasSize(shape.props, globalThis.devicePixelRatio)
  stage.width = width
  stage.height = height
  // A new canvas size does not move the viewport, which would keep the measures of the picture
  // before.
  gl.viewport(0, 0, width, height)
  // Without this the picture would be bound to unit 1 after the renderer was made, and take the
  // place of the glyphs.
  gl.activeTexture(gl.TEXTURE0)
  const source = cropImageForFilter(image, shape)
  const texture = createTexture(gl, source, gl.LINEAR, 'Unable to allocate WebGL image texture.')
  setUniforms(gl, program, { filter, shape }, [width, height])
  gl.drawArrays(gl.TRIANGLES, 0, 6)
  gl.deleteTexture(texture)

  canvas.width = width
  canvas.height = height
  // The copy is made before returning, because the next picture resizes the shared canvas and so
  // wipes it.
  requireValue(canvas.getContext('2d'), 'Unable to copy the filtered image.').drawImage(stage, 0, 0)
}

function setUniforms(
  gl: WebGLRenderingContext,
  program: WebGLProgram,
  { filter, shape }: FilteredImage,
  resolution: [width: number, height: number],
): void {
  // A name that the shader does not have gives null, and WebGL passes over a uniform set at null
  // without an error. The keys of numbers must therefore match the shader's names to the letter.
  const at = (name: string) => gl.getUniformLocation(program, name)
  const settings = readImageFilterSettings(shape)
  gl.uniform1i(at('u_image'), 0)
  gl.uniform1i(at('u_glyphs'), 1)
  gl.uniform1i(at('u_effect'), IMAGE_FILTER_EFFECT_IDS[filter])
  // The crop has been cut out before the upload, so the shader takes the whole texture; passing
  // the crop here as well would apply it twice.
  gl.uniform2f(at('u_crop_start'), 0, 0)
  gl.uniform2f(at('u_crop_end'), 1, 1)
  gl.uniform2f(at('u_resolution'), ...resolution)
  const numbers = {
    u_ascii_cell_size: settings.asciiCellSize,
    u_ascii_contrast: settings.asciiContrast,
    u_dither_cell_size: settings.ditherCellSize,
    u_dither_threshold: settings.ditherThreshold,
    u_flip_x: Number(shape.props.flipX),
    u_flip_y: Number(shape.props.flipY),
    u_halftone_dot_radius: settings.halftoneDotRadius,
    u_halftone_dot_size: settings.halftoneDotSize,
  }
  for (const [name, value] of Object.entries(numbers)) gl.uniform1f(at(name), value)
}

export function loadImageForFilter(url: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image()
    // Has to be set before src starts the request. WebGL refuses to upload a picture from another
    // origin that was loaded without CORS.
    image.crossOrigin = 'anonymous'
    image.onload = () => resolve(image)
    image.onerror = () => reject(new Error('Unable to load image for filter.'))
    image.src = url
  })
}

/** For a drawing that leaves the application. */
export async function renderImageFilterToPng(
  options: FilteredImage & { sourceUrl: string },
): Promise<string> {
  const image = await loadImageForFilter(options.sourceUrl)
  const canvas = document.createElement('canvas')
  renderImageFilter({ ...options, canvas, image })
  return canvas.toDataURL('image/png')
}
