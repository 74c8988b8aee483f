/**
 * A small file may hold a picture whose drawing takes minutes and gigabytes. So what could be one is drawn in a frame of
 * its own site, which has its own process, and the window gets a plain picture of a size that it can show. A drawing
 * that takes too long ends with its frame.
 */
import { unlessAborted } from '#shared/unless-aborted.ts'
import { ipcClient } from './ipc/ipc-client.ts'
import { orThrow } from './ipc/or-failed.ts'

export interface DrawnPicture {
  picture: Blob
  /** How many pixels of the picture belong to each one of `width` and `height`. */
  density: number
  width: number
  height: number
}

const LONGEST_MS = 5000
/** The frame, and its process with it, is closed when nothing was drawn for so long. */
const KEPT_MS = 10_000

/** The frame's whole page: it can import nothing, since this text is all that it gets. */
const ROOM = `<!doctype html><script>
  onmessage = async ({ data: { picture, longestSide }, ports: [answer] }) => {
    try {
      const done = (work) => new Promise((onload, onerror) => Object.assign(work, { onload, onerror }))
      // The canvas gives a text within a drawing away only when the drawing came as an address.
      const reader = new FileReader()
      reader.readAsDataURL(picture)
      await done(reader)
      const image = new Image()
      image.src = reader.result
      await done(image)
      const { naturalWidth: width, naturalHeight: height } = image
      // A drawing of lines stays sharp when it is looked at closely.
      const largest = picture.type === 'image/svg+xml' ? 4 : 1
      const density = Math.min(largest, longestSide / Math.max(width, height))
      const canvas = new OffscreenCanvas(Math.max(1, width * density), Math.max(1, height * density))
      // Drawn on the graphics card, it would hold up the window, which is drawn there too.
      const context = canvas.getContext('2d', { willReadFrequently: true })
      context.imageSmoothingQuality = 'high'
      context.drawImage(image, 0, 0, canvas.width, canvas.height)
      const type = picture.type === 'image/jpeg' ? picture.type : 'image/png'
      answer.postMessage({ picture: await canvas.convertToBlob({ type }), density, width, height })
    } catch {
      answer.postMessage(undefined)
    }
  }
</script>`

interface Room {
  ask(picture: Blob, longestSide: number): Promise<DrawnPicture | undefined>
  close(): void
}

let room: Promise<Room> | undefined
let closing: ReturnType<typeof setTimeout> | undefined
let lastTurn: Promise<unknown> = Promise.resolve()

/** Draws one picture after another. Answers undefined for what is no picture. */
export function drawElsewhere(
  picture: Blob,
  longestSide: number,
  signal: AbortSignal,
): Promise<DrawnPicture | 'tooLong' | undefined> {
  const turn = lastTurn.then(async () => {
    signal.throwIfAborted()
    clearTimeout(closing)
    room ??= openRoom().catch((error) => {
      // The next picture tries again to open the frame.
      room = undefined
      throw error
    })
    const answer = (await room).ask(picture, longestSide).then((drawn) => ({ drawn }))
    const answered = await unlessAborted(answer, AbortSignal.any([signal, AbortSignal.timeout(LONGEST_MS)]))
    if (answered) closing = setTimeout(closeRoom, KEPT_MS)
    else await closeRoom()
    signal.throwIfAborted()
    return answered ? answered.drawn : 'tooLong'
  })
  lastTurn = turn.catch(() => undefined)
  return turn
}

async function closeRoom(): Promise<void> {
  const last = room
  room = undefined
  await last?.then(({ close }) => close())
}

async function openRoom(): Promise<Room> {
  const { address } = orThrow(
    await ipcClient.invoke('PreviewService.open', { path: '/drawing.html', text: ROOM }),
  )
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-scripts')
  Object.assign(frame, { src: address, hidden: true })
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
  document.body.append(frame)
  await loaded
  return {
    ask: (picture, longestSide) =>
      new Promise((resolve) => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = ({ data }) => resolve(data)
        frame.contentWindow?.postMessage({ picture, longestSide }, '*', [port2])
      }),
    close() {
      frame.remove()
      void ipcClient.invoke('PreviewService.close', { address })
    },
  }
}
