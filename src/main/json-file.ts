/**
 * A JSON file of the data directory, such as the settings. Every operation reads it afresh, since its user may edit
 * it meanwhile, and each starts from what the one before it has written.
 */
import { createHash } from 'node:crypto'
import { copyFile, readFile } from 'node:fs/promises'
import { nameAside, reportDamage } from './damaged-files.ts'
import { ONLY_FOR_THE_USER } from './data-directory.ts'
import type { Host } from './host.ts'
import { checkFile } from './read-bytes.ts'
import { replaceFile } from './replace-file.ts'
import { unlessMissing } from './unless-missing.ts'

export interface JsonFile<Content> {
  /** Fails when the file is there but cannot be read, so that nobody takes it for empty and writes over it. */
  read(): Promise<Content>
  /** Fails like `read`, or when the new content cannot be written; the file then stays as it was. */
  change(change: (content: Content) => Content): Promise<void>
}

interface Form<Content> {
  empty: Content
  /**
   * Answers nothing when the value cannot be the file's content. A copy of the damaged file is then kept, and the content
   * begins anew as `empty`.
   */
  parse(value: unknown): Content | undefined
  /**
   * A damaged file then counts as what it held before, not as `empty`: for one that is edited by hand, where each save may
   * be half a change.
   */
  keepsLast?: boolean
}

export function openJsonFile<Content>(
  { whenStopping }: Pick<Host, 'whenStopping'>,
  path: string,
  { empty, parse, keepsLast }: Form<Content>,
): JsonFile<Content> {
  let last: Promise<unknown> = Promise.resolve()
  let lastContent = empty
  /** The hash of the damaged text that was kept last, since one copy is enough, however often the file is read. */
  let damaged: string | undefined

  const inTurn = <Answer>(operation: () => Promise<Answer>): Promise<Answer> => {
    const answer = last.then(operation)
    last = answer.catch(() => undefined)
    return answer
  }
  whenStopping('database', async () => void (await last))

  const load = async (): Promise<{ text: string; content: Content }> => {
    const text = await readText(path).catch(unlessMissing)
    if (text === null) return { text: '', content: empty }
    // An empty text is no JSON either: a file that is there and empty has lost what it held.
    const content = parse(parseJson(text))
    if (content !== undefined) {
      if (keepsLast) lastContent = content
      return { text, content }
    }
    const mark = createHash('sha256').update(text).digest('base64')
    if (mark !== damaged) {
      const keptAs = nameAside(path)
      await copyFile(path, keptAs)
      damaged = mark
      reportDamage({ content: 'settings', keptAs })
    }
    return { text, content: lastContent }
  }

  return {
    read: () => inTurn(async () => (await load()).content),
    change: (change) =>
      inTurn(async () => {
        const { text, content } = await load()
        const changed = JSON.stringify(change(content), null, 2)
        // Nothing is written without a change: the page's stores save after every change, most of which concern nothing that
        // they keep.
        if (changed !== text) await replaceFile(path, Buffer.from(changed), ONLY_FOR_THE_USER)
      }),
  }
}

/**
 * Reads the file whatever its length: the limits for files of others must not cost the user what the application itself has
 * written.
 */
async function readText(path: string): Promise<string> {
  await checkFile(path)
  return readFile(path, 'utf8')
}

function parseJson(text: string): unknown {
  try {
    // Some editors put a byte order mark in front.
    return JSON.parse(text.replace(/^\uFEFF/, ''))
  } catch {
    return undefined
  }
}
