/** Says of pictures how large they are, and what the camera wrote into them. */
import { readFile } from 'node:fs/promises'
import { CLOSED, listPictures, SHOWN, tellBelow } from './list-pictures.mjs'
import { run } from './shared/command-line.mjs'
import { measure } from './shared/picture-file.mjs'

const USAGE = 'Usage: node info.mjs PICTURE … or FOLDER'

/** Also photos that cannot be opened here: they still say when and where they were taken. */
const PHOTOS = new Set([...SHOWN, ...CLOSED])

run(USAGE, { names: ['PICTURE or FOLDER'], most: Number.POSITIVE_INFINITY }, async (_, places) => {
  const paths = (await Promise.all(places.map((place) => listPictures(place, PHOTOS)))).flat()
  console.log('| File | Pixels | kB | Taken | Camera | Place |\n| --- | --- | --- | --- | --- | --- |')
  for (const path of paths) {
    const bytes = await readFile(path)
    const size = measure(bytes)
    const { taken, camera, place, isTurned } = readCamera(bytes)
    const cells = [
      path,
      // The size as it is shown: a camera that was held upright only notes that.
      size ? (isTurned ? `${size.height} × ${size.width}` : `${size.width} × ${size.height}`) : '',
      Math.ceil(bytes.length / 1000),
      taken,
      camera,
      place,
    ]
    console.log(`| ${cells.map((cell) => cell ?? '').join(' | ')} |`)
  }
  await tellBelow(places)
})

/** The notes of a camera are a list of numbered fields behind the word "Exif". */
function readCamera(bytes) {
  const mark = bytes.subarray(0, 300_000).indexOf('Exif\0\0')
  if (mark < 0) return {}
  const notes = bytes.subarray(mark + 6, mark + 6 + 65_536)
  const isLittle = notes.toString('latin1', 0, 2) === 'II'
  const short = (place) => (isLittle ? notes.readUInt16LE(place) : notes.readUInt16BE(place))
  const long = (place) => (isLittle ? notes.readUInt32LE(place) : notes.readUInt32BE(place))
  const readFields = (start) => {
    const fields = new Map()
    for (let index = 0; index < short(start); index += 1) {
      const place = start + 2 + index * 12
      const [id, type, count] = [short(place), short(place + 2), long(place + 4)]
      if (type === 2)
        fields.set(
          id,
          notes.toString(
            'latin1',
            count > 4 ? long(place + 8) : place + 8,
            (count > 4 ? long(place + 8) : place + 8) + count - 1,
          ),
        )
      else if (type === 5) {
        const first = long(place + 8)
        fields.set(
          id,
          Array.from(
            { length: count },
            (_, part) => long(first + part * 8) / (long(first + part * 8 + 4) || 1),
          ),
        )
      } else fields.set(id, type === 3 ? short(place + 8) : long(place + 8))
    }
    return fields
  }
  try {
    const main = readFields(long(4))
    const details = main.has(0x8769) ? readFields(main.get(0x8769)) : new Map()
    const place = main.has(0x8825) ? readFields(main.get(0x8825)) : new Map()
    const degrees = (id, sides) => {
      const [whole, minutes = 0, seconds = 0] = place.get(id) ?? []
      if (whole === undefined) return undefined
      return ((whole + minutes / 60 + seconds / 3600) * (sides.includes(place.get(id - 1)) ? -1 : 1)).toFixed(
        5,
      )
    }
    const [latitude, longitude] = [degrees(2, ['S']), degrees(4, ['W'])]
    return {
      isTurned: main.get(0x112) >= 5,
      taken: (details.get(0x9003) ?? main.get(0x132))?.replace(/^(\d{4}):(\d\d):/, '$1-$2-'),
      camera: [main.get(0x10f), main.get(0x110)].filter(Boolean).join(' ').trim(),
      place: latitude && longitude ? `${latitude}, ${longitude}` : undefined,
    }
  } catch (error) {
    // Damaged notes of a camera count as none.
    if (error instanceof RangeError) return {}
    throw error
  }
}
