/** Looks at a picture before the page shows it: what is small in bytes may be huge on the screen. */
import { drawElsewhere } from '../../../base/drawing-room.ts'
import { measurePicture } from '../../../base/measure-picture.ts'

export interface LoadedPicture {
  /** For the `srcset` of an `img`, which then is as large as the picture itself. */
  source: string
  width: number
  height: number
}

/** Each pixel takes four bytes while the picture is made smaller. */
export const MOST_PIXELS = 120_000_000

/** Fails only when `signal` aborts, after which the source is gone. */
export async function loadPicture(
  address: string,
  longestSide: number,
  signal: AbortSignal,
): Promise<LoadedPicture | 'tooLarge' | 'failed'> {
  if (!(await isDrawing(address, signal))) {
    const size = await measurePicture(address)
    signal.throwIfAborted()
    if (!size) return 'failed'
    if (size.width * size.height > MOST_PIXELS) return 'tooLarge'
    if (Math.max(size.width, size.height) <= longestSide) return { source: `${address} 1x`, ...size }
  }
  const answer = await fetch(address, { signal })
  if (!answer.ok) return 'failed'
  const drawn = await drawElsewhere(await answer.blob(), longestSide, signal)
  if (!drawn) return 'failed'
  if (drawn === 'tooLong') return 'tooLarge'
  const { picture, density, width, height } = drawn
  const source = URL.createObjectURL(picture)
  signal.addEventListener('abort', () => URL.revokeObjectURL(source), { once: true })
  return { source: `${source} ${density}x`, width, height }
}

/** Whether the picture is an SVG, whose size is known only once it has been drawn. */
async function isDrawing(address: string, signal: AbortSignal): Promise<boolean> {
  if (!address.startsWith('blob:')) return /^data:image\/svg|\.svg$/i.test(address)
  const { headers } = await fetch(address, { signal })
  return headers.get('Content-Type')?.startsWith('image/svg') ?? false
}
