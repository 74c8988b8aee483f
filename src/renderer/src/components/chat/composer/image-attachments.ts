/** Pictures that are chosen, pasted or dropped for the next message. */
import { nanoid } from 'nanoid'
import { toast } from 'sonner'
import { measurePicture } from '../../../base/measure-picture.ts'
import type { ImageAttachment } from '../../../lib/agent/pending-messages.ts'
import { texts } from '../../../locales/texts.ts'
import { MOST_PIXELS } from '../../ui/picture/load-picture.ts'

/** The picture formats that model servers accept. */
export const ACCEPTED_IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']
const MAX_IMAGE_SIZE = 20 * 1024 * 1024

export const isPicture = (file: File) => ACCEPTED_IMAGE_TYPES.includes(file.type)

/** Reads the pictures in the order of the files, and tells the user which of them cannot be attached. */
export async function readImages(files: File[]): Promise<ImageAttachment[]> {
  const read = await Promise.all(files.map(fileToImageAttachment))
  const refused = files.filter((_, index) => !read[index])
  if (refused.length) {
    const names = refused.map(({ name }) => name).join(', ')
    toast.error(texts.t('composer.notAttached', { ns: 'chat', names }), {
      description: texts.t('composer.attachable', { ns: 'chat' }),
    })
  }
  return read.filter((image) => image !== null)
}

async function fileToImageAttachment(file: File): Promise<ImageAttachment | null> {
  if (!isPicture(file) || file.size > MAX_IMAGE_SIZE) return null
  const reader = new FileReader()
  const dataUrl = await new Promise<unknown>((resolve) => {
    reader.onload = () => resolve(reader.result)
    reader.onerror = () => resolve(null)
    reader.readAsDataURL(file)
  })
  // Every model server refuses a picture that the browser cannot draw, and the whole message with it.
  if (typeof dataUrl !== 'string' || !(await isWhole(file, dataUrl))) return null
  return { id: nanoid(), dataUrl, mediaType: file.type }
}

/**
 * Whether the browser can draw the picture. Tries only the first frame, and nothing of a picture that is too large to be
 * shown.
 */
async function isWhole(file: File, address: string): Promise<boolean> {
  const size = await measurePicture(address)
  if (!size || size.width * size.height > MOST_PIXELS) return size !== undefined
  const drawn = await createImageBitmap(file).catch(() => undefined)
  drawn?.close()
  return drawn !== undefined
}
