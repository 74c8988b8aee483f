/** The pictures of a folder by their names, or the one that was named. */
import { readdir, stat } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { listBelow } from './shared/list-below.mjs'

/** Pictures that the browser shows. */
export const SHOWN = new Set(['.png', '.jpg', '.jpeg', '.gif', '.webp', '.svg', '.bmp', '.avif', '.ico'])

/** Photos that cameras make and the browser does not show. */
export const CLOSED = new Set(['.heic', '.heif', '.tif', '.tiff', '.dng', '.cr2', '.cr3', '.nef', '.arw'])

/** Names photos that cannot be opened: otherwise a folder would seem to be done when some were not even tried. */
export async function tellLeftOut(places) {
  const closed = (await Promise.all(places.map((place) => listPictures(place, CLOSED)))).flat()
  const left = closed.filter((path) => !places.includes(path)).map((path) => basename(path))
  if (left.length)
    console.log(
      `Left out, because photos in HEIC, RAW or TIFF must be exported as JPEG first: ${left.slice(0, 10).join(', ')}${left.length > 10 ? ` and ${left.length - 10} more` : ''}`,
    )
}

/** Names the folders below the given one, which is looked at alone: photos are often sorted into these. */
export async function tellBelow(places) {
  const below = []
  for (const place of places) {
    if (!(await stat(place)).isDirectory()) continue
    for (const name of await listBelow(place))
      if (dirname(name) !== '.' && SHOWN.has(extname(name).toLowerCase())) below.push(dirname(name))
  }
  const folders = [...new Set(below)].toSorted()
  if (below.length)
    console.log(
      `${below.length} more lie in folders below, which can be named as well: ${folders.slice(0, 10).join(', ')}${folders.length > 10 ? ` and ${folders.length - 10} more` : ''}`,
    )
}

export async function listPictures(place, endings = SHOWN) {
  if (!(await stat(place)).isDirectory()) return [place]
  const names = (await readdir(place)).filter((name) => endings.has(extname(name).toLowerCase()))
  return names
    .toSorted((one, other) => one.localeCompare(other, 'en', { numeric: true }))
    .map((name) => join(place, name))
}
