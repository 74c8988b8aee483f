import { createHash } from 'node:crypto'
import { createTurns } from '#shared/in-turn.ts'
import { cutIntoPieces, HASHED_LENGTH } from '#shared/text-pieces.ts'
import { movedAway } from '../../real-path.ts'
import { unlessMissing } from '../../unless-missing.ts'
import { keepUnreadable } from './keep-unreadable.ts'
import { type OldText, readOldText, writeOldText } from './old-encoding.ts'

interface WriteRequest {
  path: string
  realPath?: string | undefined
  content: string
  replaces?: string | undefined
  keeps?: { start: number; end: number } | undefined
  isNew?: boolean | undefined
  anyEncoding?: boolean | undefined
}

/**
 * Where the texts are written: a disk of this machine or of another one. Failures have the codes of the system. A real
 * path is one without links.
 */
interface TextDisk {
  realPath(path: string): Promise<string>
  read(realPath: string): Promise<Buffer>
  /** Makes a new file, and fails when there is one already. */
  create(path: string, content: string): Promise<void>
  /** Puts the whole file in the place of the old one, if there is any. A distant disk gets ready while the text is made. */
  replace(realPath: string, content: Promise<Buffer>): Promise<void>
}

export function createTextWriter(disk: TextDisk): (request: WriteRequest) => Promise<void> {
  /** Several agents may change one file. Each write waits for the one before, and compares with what that has left. */
  const inTurnOfFile = createTurns()
  // Finding out where a name leads takes now longer, now shorter: without turns, a later text could overtake an earlier one.
  const inTurnOfName = createTurns()

  return (request) =>
    inTurnOfName(request.path, async () => {
      const place = await disk.realPath(request.path)
      if (request.realPath !== undefined && request.realPath !== place) throw movedAway(request.path)
      return inTurnOfFile(place, () => writeNow(place, request, disk))
    })
}

function writeNow(place: string, request: WriteRequest, disk: TextDisk): Promise<void> {
  if (request.isNew) return disk.create(request.path, request.content)
  const text = makeText(place, request, disk)
  // The text may fail before `replace` waits for it, which would count as an error that nobody handles.
  text.catch(() => undefined)
  return disk.replace(place, text)
}

async function makeText(
  place: string,
  { path, content, replaces, keeps, anyEncoding }: WriteRequest,
  disk: TextDisk,
): Promise<Buffer> {
  const isCompared = content.includes('\ufffd') || replaces !== undefined || keeps !== undefined
  const old = isCompared ? await disk.read(place).catch(keeps ? undefined : unlessMissing) : null
  const { text: oldText, encoding }: OldText =
    old && anyEncoding ? readOldText(old) : { text: old?.toString() ?? '' }
  if (old && replaces && replaces !== hashText(oldText)) {
    throw Object.assign(new Error(`${path} has changed since it was read.`), { code: 'CHANGED' })
  }
  const text = keeps
    ? oldText.slice(0, keeps.start) + content + oldText.slice(oldText.length - keeps.end)
    : content
  if (old && encoding) return writeOldText(text, encoding, old)
  return old && text.includes('\ufffd') ? keepUnreadable(text, old) : Buffer.from(text)
}

const hashText = (text: string) =>
  Array.from(cutIntoPieces(text, HASHED_LENGTH), (piece) =>
    createHash('sha256').update(piece).digest('hex'),
  ).join('')
