/** Makes pictures smaller, cuts them, turns them, and changes their format. */
import { basename, extname, join, resolve } from 'node:path'
import { listPictures, tellLeftOut } from './list-pictures.mjs'
import { withBrowser } from './shared/browser.mjs'
import { needOutput, Refusal, refuseToReplace, run, writeResult } from './shared/command-line.mjs'

/**
 * Collects the pictures, plans a format and a target for each, then has a browser page draw them
 * one after another. Wishes, equal names and existing targets are checked before the browser
 * opens, so a refusal there leaves nothing half done. `draw` runs inside that page and knows only
 * its arguments; it hands back base64 text, which is decoded and written here. A picture that
 * fails to open stops the run, while those before it stay written.
 */
const USAGE = `Usage: node change.mjs PICTURE --out NEW.jpg          or several pictures, or a folder of them, --out FOLDER
  [--width 1200] [--height 800]   at most so large; never larger than it was
  [--fill 1080x1080]              exactly so large, cut where it does not fit
  [--crop 10,20,300,200]          only this part: left, top, width and height in pixels
  [--turn 90]                     to the right
  [--format jpg]                  png, jpg or webp; else as the new name says, or as it was
  [--quality 85] [--most 500kB]   for jpg and webp`

const TYPES = { png: 'image/png', jpg: 'image/jpeg', jpeg: 'image/jpeg', webp: 'image/webp' }

run(
  USAGE,
  {
    names: ['PICTURE'],
    most: Number.POSITIVE_INFINITY,
    options: Object.fromEntries(
      ['out', 'width', 'height', 'fill', 'crop', 'turn', 'format', 'quality', 'most'].map((name) => [
        name,
        { type: 'string' },
      ]),
    ),
  },
  async (options, places) => {
    const paths = (await Promise.all(places.map((place) => listPictures(place)))).flat()
    if (!paths.length) {
      await tellLeftOut(places)
      throw new Refusal(`There are no pictures in ${places.join(', ')} that can be opened.`)
    }
    // A folder that holds a single picture counts as many too: its path then differs from the
    // place that was named, and --out is taken as a folder.
    const isMany = paths.length > 1 || paths[0] !== places[0]
    const out = needOutput(options.out, isMany ? 'small pictures' : 'New.jpg')
    const isFolder = isMany || !extname(out)
    const wanted = readWishes(options)
    const plans = paths.map((path) => {
      // The first that is given wins: --format, the ending of the new file, the ending of the
      // source. An ending that is not in TYPES falls back to png, so a .gif put into a folder
      // comes out as .png.
      const ending = options.format ?? ((isFolder ? '' : extname(out).slice(1)) || extname(path).slice(1))
      const format = TYPES[ending.toLowerCase()] ? ending.toLowerCase() : 'png'
      // An unknown --format has already become png above, so the word itself is looked up again:
      // "gif" is refused here, while "PNG" passes.
      if (options.format && !TYPES[format === 'png' ? options.format.toLowerCase() : format])
        throw new Refusal('Pictures can become png, jpg or webp.')
      if (!isFolder && extname(out) && !TYPES[extname(out).slice(1).toLowerCase()])
        throw new Refusal(`"${extname(out)}" cannot be written. Name a .png, .jpg or .webp file.`)
      return {
        path,
        format,
        target: isFolder ? join(out, `${basename(path, extname(path))}.${format}`) : out,
      }
    })
    // Compared in lower case, because some file systems take A.png and a.png for one file. With
    // --format jpg, a.png and a.webp clash as well, since both would become a.jpg.
    const targets = new Set(plans.map(({ target }) => target.toLowerCase()))
    if (targets.size < plans.length)
      throw new Refusal('Two of these pictures have the same name. Write them into different folders.')
    for (const { target } of plans) refuseToReplace(target, options.replace)
    await withBrowser(async (page) => {
      await page.showPage('<!doctype html>', '.')
      for (const { path, format, target } of plans) {
        const source = page.serveFile(resolve(path))
        const result = await page.evaluate(draw, source, { ...wanted, type: TYPES[format] })
        if (!result) {
          throw new Refusal(
            `${path} is no picture that can be opened here. Photos in HEIC, RAW or TIFF must be exported as JPEG first.`,
          )
        }
        const bytes = Buffer.from(result.data, 'base64')
        await writeResult(target, bytes, options.replace)
        console.log(
          `Written: ${target} (${result.width} × ${result.height}, ${Math.ceil(bytes.length / 1000)} kB)`,
        )
        if (wanted.most && bytes.length > wanted.most)
          console.log('It cannot be made so small without being spoilt.')
      }
    })
    await tellLeftOut(places)
  },
)

function readWishes({ width, height, fill, crop, turn, quality, most }) {
  const number = (text, name) => {
    // Written as "not above zero" so that words are caught too: "abc" becomes NaN, which fails
    // every comparison. An option that was left out stays undefined and sets no limit.
    if (text !== undefined && !(Number(text) > 0)) throw new Refusal(`"${text}" is no ${name}.`)
    return text === undefined ? undefined : Number(text)
  }
  const size = /^(\d+)\s*[x×]\s*(\d+)$/i.exec(fill ?? '')
  if (fill && !size) throw new Refusal('Write --fill as 1080x1080.')
  const part = crop?.split(',').map(Number)
  // Zero is allowed, as for a part that begins at the left edge. The negated comparison also
  // refuses NaN from a part such as "10,x,300,200".
  if (part && (part.length !== 4 || part.some((each) => !(each >= 0))))
    throw new Refusal('Write --crop as left,top,width,height, for example 10,20,300,200.')
  if (turn && Number(turn) % 90) throw new Refusal('Pictures can be turned by 90, 180 or 270 degrees.')
  // A number without a letter counts as kB: "500" gives 500,000 bytes, "2MB" gives 2,000,000.
  const weight = /^([\d.]+)\s*(k|m)?b?$/i.exec(most ?? '')
  if (most && !weight) throw new Refusal('Write --most as 500kB or 2MB.')
  return {
    width: number(width, 'width'),
    height: number(height, 'height'),
    fill: size ? [Number(size[1]), Number(size[2])] : undefined,
    crop: part,
    turn: ((Number(turn ?? 0) % 360) + 360) % 360,
    quality: (number(quality, 'quality') ?? 85) / 100,
    most: weight ? Number(weight[1]) * { k: 1e3, m: 1e6 }[(weight[2] ?? 'k').toLowerCase()] : undefined,
  }
}

/** Runs in the browser. What a camera wrote into the file, such as the place, does not come along. */
async function draw(source, { width, height, fill, crop, turn, type, quality, most }) {
  const picture = new Image()
  picture.src = source
  try {
    await picture.decode()
  } catch {
    // No result tells the caller that the picture could not be used, and it turns that into a
    // refusal with the path.
    return undefined
  }
  // A drawing may not say how large it is.
  const whole = [picture.naturalWidth || 1000, picture.naturalHeight || 1000]
  const [left, top] = crop ?? [0, 0]
  // The part is trimmed to the picture: with 1000 pixels across, left 900 and width 300 leave 100.
  // One that begins outside ends up at zero or below and is given up.
  const [partWidth, partHeight] = crop
    ? [Math.min(crop[2], whole[0] - left), Math.min(crop[3], whole[1] - top)]
    : whole
  if (partWidth <= 0 || partHeight <= 0) return undefined
  // After a quarter turn the sides change places, so width, height and fill are meant for the
  // turned picture, whereas the crop is measured before turning.
  const isTurned = turn % 180 !== 0
  const shown = isTurned ? [partHeight, partWidth] : [partWidth, partHeight]
  // To fill, the larger ratio wins, so no gap is left: 2000 × 1000 into 1080 × 1080 gives 1.08, is
  // drawn 2160 × 1080 and loses 540 at each side. Otherwise the smaller one wins and is at most 1:
  // a width of 1200 gives 0.6, thus 1200 × 600.
  const ratio = fill
    ? Math.max(fill[0] / shown[0], fill[1] / shown[1])
    : Math.min(
        1,
        (width ?? Number.POSITIVE_INFINITY) / shown[0],
        (height ?? Number.POSITIVE_INFINITY) / shown[1],
      )
  const paint = async (scale, own) => {
    // A very thin picture could round to a side of 0, which cannot be drawn, so each side keeps at
    // least one pixel.
    const size = fill ?? shown.map((side) => Math.max(1, Math.round(side * ratio * scale)))
    const canvas = new OffscreenCanvas(...size)
    const context = canvas.getContext('2d')
    // JPEG has no transparent parts: they would be black.
    if (type === 'image/jpeg') {
      context.fillStyle = 'white'
      context.fillRect(0, 0, ...size)
    }
    context.imageSmoothingQuality = 'high'
    // The origin moves to the middle first, so that the picture turns about its centre. It is then
    // drawn from minus half its sides, and these are the sides before the turn, because the
    // rotation swaps them itself.
    context.translate(size[0] / 2, size[1] / 2)
    context.rotate((turn * Math.PI) / 180)
    const [across, down] = [partWidth * ratio * scale, partHeight * ratio * scale]
    context.drawImage(picture, left, top, partWidth, partHeight, -across / 2, -down / 2, across, down)
    return { blob: await canvas.convertToBlob({ type, quality: own }), size }
  }
  let [scale, own] = [1, quality]
  let made = await paint(scale, own)
  // Quality goes down first, from 0.85 to 0.75 and so on, until it is about 0.55; then the sides
  // shrink by 15 % a round. PNG starts with the sides, as it has no quality to lower. With a fill
  // the size is fixed, so the loop ends there. The result may still be too heavy, which the caller
  // checks.
  while (most && made.blob.size > most && scale > 0.1) {
    if (own > 0.55 && type !== 'image/png') own -= 0.1
    else if (fill) break
    else scale *= 0.85
    made = await paint(scale, own)
  }
  const bytes = new Uint8Array(await made.blob.arrayBuffer())
  // Built in pieces, because spreading all bytes of a large picture into one call would exceed the
  // number of arguments an engine takes.
  let text = ''
  for (let place = 0; place < bytes.length; place += 32_768)
    text += String.fromCharCode(...bytes.subarray(place, place + 32_768))
  return { data: btoa(text), width: made.size[0], height: made.size[1] }
}
