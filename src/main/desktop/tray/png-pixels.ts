/** Reads the pixels of a PNG as a tray icon needs them. For our own icons: eight bits each of red, green, blue and alpha. */
import { inflateSync } from 'node:zlib'

export interface Pixels {
  width: number
  height: number
  /** Four bytes for each pixel: alpha, red, green, blue. */
  argb: Buffer
}

const BYTES_PER_PIXEL = 4

export function readPixels(png: Buffer): Pixels {
  const [width, height] = [png.readUInt32BE(16), png.readUInt32BE(20)]
  const lines = inflateSync(Buffer.concat([...dataChunks(png)]))
  const stride = width * BYTES_PER_PIXEL
  const rgba = Buffer.alloc(stride * height)

  for (let y = 0; y < height; y++) {
    const filter = lines[y * (stride + 1)] ?? 0
    for (let x = 0; x < stride; x++) {
      const at = y * stride + x
      const left = x < BYTES_PER_PIXEL ? 0 : (rgba[at - BYTES_PER_PIXEL] ?? 0)
      const up = y === 0 ? 0 : (rgba[at - stride] ?? 0)
      const upLeft = y === 0 || x < BYTES_PER_PIXEL ? 0 : (rgba[at - stride - BYTES_PER_PIXEL] ?? 0)
      const predicted = [0, left, up, (left + up) >> 1, nearest(left, up, upLeft)][filter] ?? 0
      rgba[at] = (lines[y * (stride + 1) + 1 + x] ?? 0) + predicted
    }
  }

  const argb = Buffer.alloc(rgba.length)
  for (let at = 0; at < rgba.length; at += 4) argb.writeUInt32BE(rotate(rgba.readUInt32BE(at)), at)
  return { width, height, argb }
}

function* dataChunks(png: Buffer): Generator<Buffer> {
  const SIGNATURE = 8
  for (let at = SIGNATURE; at < png.length; ) {
    const length = png.readUInt32BE(at)
    if (png.toString('latin1', at + 4, at + 8) === 'IDAT') yield png.subarray(at + 8, at + 8 + length)
    at += 12 + length
  }
}

/** The neighbour that a smooth picture would most likely continue. */
function nearest(left: number, up: number, upLeft: number): number {
  const guess = left + up - upLeft
  const [dl, du, dul] = [Math.abs(guess - left), Math.abs(guess - up), Math.abs(guess - upLeft)]
  if (dl <= du && dl <= dul) return left
  return du <= dul ? up : upLeft
}

const rotate = (rgba: number) => ((rgba >>> 8) | (rgba << 24)) >>> 0
