/** Size and type of a picture that is put into a document. */
import { readFile } from 'node:fs/promises'
import { isAbsolute, resolve } from 'node:path'
import querystring from 'node:querystring'
import { asStored, Refusal } from './command-line.mjs'

const TYPES = { png: 'image/png', jpeg: 'image/jpeg', gif: 'image/gif' }

/** Reads a picture that a text in `folder` names as `source`. */
export async function readPicture(source, folder) {
  if (/^https?:|^data:/.test(source)) {
    throw new Refusal(
      `The picture ${source.slice(0, 100)} is not a file. Save it beside the text first and name that file.`,
    )
  }
  const name = source.replace(/^file:\/\//, '')
  const path = asStored(isAbsolute(name) ? name : resolve(folder, name))
  const found = await readFile(path).catch((error) => {
    if (error.code === 'ENOENT' && name.includes('%'))
      return readFile(resolve(folder, querystring.unescape(name)))
    throw error
  })
  const bytes = isTurned(found) ? await makeUpright(found) : found
  const size = measure(bytes)
  if (!TYPES[size?.type])
    throw new Refusal(
      `${path} is no PNG, JPEG or GIF. Convert it first, for example with the skill "pictures".`,
    )
  return { bytes, ...size, mediaType: TYPES[size.type] }
}

/** A camera that was held upright stores the photo on its side and notes that. Office programs do not look at the note. */
function isTurned(bytes) {
  const mark = bytes.subarray(0, 300_000).indexOf('Exif\0\0')
  if (bytes[0] !== 0xff || mark < 0) return false
  const notes = bytes.subarray(mark + 6, mark + 6 + 65_536)
  const [short, long] =
    notes.toString('latin1', 0, 2) === 'II'
      ? ['readUInt16LE', 'readUInt32LE']
      : ['readUInt16BE', 'readUInt32BE']
  try {
    const start = notes[long](4)
    for (let index = 0; index < notes[short](start); index += 1) {
      const place = start + 2 + index * 12
      if (notes[short](place) === 0x112) return notes[short](place + 8) > 1
    }
    return false
  } catch (error) {
    // Damaged notes of a camera count as none.
    if (error instanceof RangeError) return false
    throw error
  }
}

async function makeUpright(bytes) {
  // Imported only now, since few texts have such photos, and all others need no browser.
  const { withBrowser } = await import('./browser.mjs')
  return withBrowser(async (page) => {
    await page.showPage('<!doctype html>', '.')
    return Buffer.from(await page.evaluate(draw, page.serveBytes(bytes, '.jpg')), 'base64')
  })
}

/** Runs in the browser, which turns a photo as its note says. */
async function draw(source) {
  const picture = Object.assign(new Image(), { src: source })
  await picture.decode()
  const [width, height] = [picture.naturalWidth, picture.naturalHeight]
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d').drawImage(picture, 0, 0)
  return canvas.toDataURL('image/jpeg', 0.92).split(',')[1]
}

export function measure(bytes) {
  if (bytes.toString('latin1', 1, 4) === 'PNG') {
    return { type: 'png', width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) }
  }
  if (bytes.toString('latin1', 0, 3) === 'GIF') {
    return { type: 'gif', width: bytes.readUInt16LE(6), height: bytes.readUInt16LE(8) }
  }
  if (bytes.toString('latin1', 8, 15) === 'WEBPVP8') return measureWebp(bytes)
  if (bytes[0] !== 0xff || bytes[1] !== 0xd8) return undefined
  let place = 2
  while (place + 9 < bytes.length) {
    const mark = bytes[place + 1]
    // Marks from 0xc0 to 0xcf begin the frame, which says the size; only these three are something else.
    if (mark >= 0xc0 && mark <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(mark)) {
      return { type: 'jpeg', height: bytes.readUInt16BE(place + 5), width: bytes.readUInt16BE(place + 7) }
    }
    place += 2 + bytes.readUInt16BE(place + 2)
  }
  return undefined
}

/** WebP files are of three kinds, each of which says its size in another way. */
function measureWebp(bytes) {
  const kind = String.fromCharCode(bytes[15])
  if (kind === 'X')
    return { type: 'webp', width: bytes.readUIntLE(24, 3) + 1, height: bytes.readUIntLE(27, 3) + 1 }
  if (kind === ' ')
    return { type: 'webp', width: bytes.readUInt16LE(26) & 0x3fff, height: bytes.readUInt16LE(28) & 0x3fff }
  const bits = bytes.readUInt32LE(21)
  return { type: 'webp', width: (bits & 0x3fff) + 1, height: ((bits >> 14) & 0x3fff) + 1 }
}
