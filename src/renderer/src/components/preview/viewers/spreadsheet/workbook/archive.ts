/** The parts of a workbook, which is an archive of XML files that refer to each other. */
import JSZip from 'jszip'
import { attribute, tagsOf } from './xml.ts'

/**
 * In bytes, for all that is read from one archive; a part that is read twice counts twice. A megabyte of zeros may unpack to
 * a thousand. The largest sheets have a tenth of this.
 */
const LARGEST_CONTENT = 400 * 1024 * 1024

export interface Relation {
  id: string
  /** The last part of the type's address, such as "worksheet". */
  type: string
  path: string
}

export type Archive = Awaited<ReturnType<typeof openArchive>>

export async function openArchive(bytes: ArrayBuffer, mostContent = LARGEST_CONTENT) {
  const zip = await JSZip.loadAsync(bytes).catch((error) => {
    // The package's own error messages are written for developers.
    throw new Error('This file is damaged, or it is no workbook.', { cause: error })
  })
  // Counts what really comes out, since an archive may say anything about it.
  let room = mostContent
  const read = async (path: string): Promise<string> => {
    const file = zip.file(path)
    if (!file) return ''
    // A byte-order mark stays in the text, so that it is written back.
    const decoder = new TextDecoder('utf-8', { ignoreBOM: true })
    const pieces: string[] = []
    await new Promise<void>((resolve, reject) => {
      const content = (file as StreamedFile).internalStream('uint8array')
      content
        .on('data', (bytes) => {
          room -= bytes.length
          if (room >= 0) pieces.push(decoder.decode(bytes, { stream: true }))
          else {
            content.pause()
            reject(new Error(`This workbook is too large: it unpacks to more than ${mostContent >> 20} MB.`))
          }
        })
        .on('error', reject)
        .on('end', resolve)
        .resume()
    })
    return pieces.join('') + decoder.decode()
  }
  return {
    read,
    /** What a part refers to; for the whole archive the path is empty. */
    async relations(path: string): Promise<Relation[]> {
      const folder = folderOf(path)
      const xml = await read(relationsPath(path))
      return tagsOf(xml, 'Relationship').flatMap((tag) => {
        if (attribute(tag, 'TargetMode') === 'External') return []
        const target = attribute(tag, 'Target') ?? ''
        const type = attribute(tag, 'Type')?.split('/').at(-1) ?? ''
        return { id: attribute(tag, 'Id') ?? '', type, path: resolvePath(folder, target) }
      })
    },
    paths: () => Object.keys(zip.files),
    write: (path: string, text: string) => void zip.file(path, text, { createFolders: false }),
    remove: (path: string) => void zip.remove(path),
    /** Parts that nobody has written stay packed as they were. */
    pack: (onStep?: () => void) => zip.generateAsync({ type: 'base64', compression: 'DEFLATE' }, onStep),
  }
}

/** `internalStream` is documented, but missing in the package's types. */
interface StreamedFile extends JSZip.JSZipObject {
  internalStream(type: 'uint8array'): JSZip.JSZipStreamHelper<Uint8Array>
}

const folderOf = (path: string) => path.slice(0, path.lastIndexOf('/') + 1)

/** The path of the part that says what another one refers to. */
export const relationsPath = (path: string) =>
  `${folderOf(path)}_rels/${path.slice(folderOf(path).length)}.rels`

const resolvePath = (folder: string, target: string) =>
  new URL(target, `file:///${folder}`).pathname.slice(1).split('/').map(decodeURIComponent).join('/')
