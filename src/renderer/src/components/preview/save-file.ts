import { toast } from 'sonner'
import type { Done, Failed } from '#shared/answers.ts'
import { decodeText } from '#shared/decode-text.ts'
import { encodeText, findMissing } from '#shared/encode-text.ts'
import { orFailed } from '../../base/ipc/or-failed.ts'
import { describeChange } from '../../base/ipc/text-change.ts'
import { toBase64 } from '../../base/to-base64.ts'
import { fileFailure } from '../../locales/file-failure.ts'
import { texts } from '../../locales/texts.ts'
import { confirm } from '../ui/confirm.ts'
import { fetchBytes } from './file-address.ts'
import { type FileName, shortName } from './file-name.ts'
import { dropUnused, filesOf, findFile, happen, inTurn } from './open-files.ts'
import { LARGEST_TEXT, readFile, rememberWritten } from './read-file.ts'

/** Answers whether nothing is left to save. A failure is shown, and the edits stay. */
export async function saveFile(name: FileName): Promise<boolean> {
  const fileName = shortName(name.filePath)
  const mayReplace = findFile(name)?.isChangedOutside ?? false
  const isSure =
    !mayReplace ||
    (await confirm({
      title: texts.t('preview.replaceTitle', { ns: 'layout' }),
      description: texts.t('preview.replaceQuestion', { ns: 'layout', fileName }),
      confirmLabel: texts.t('preview.replace', { ns: 'layout' }),
      variant: 'destructive',
    }))
  if (!isSure) return false
  const written = await inTurn(name, () => orFailed(() => write(name, mayReplace)))
  if (written.error === undefined) {
    const isAllSaved = !findFile(name)?.isModified
    dropUnused(name)
    return isAllSaved
  }
  console.error('[PreviewPanel] Save failed:', written.error)
  // What somebody else has written meanwhile is read, so that the user can see and decide.
  if (written.code === 'CHANGED') await readFile(name)
  const reason =
    written.code === 'CHANGED' ? texts.t('preview.changedOutside', { ns: 'layout' }) : fileFailure(written)
  toast.error(texts.t('preview.saveFailed', { ns: 'layout', fileName }), { description: reason })
  return false
}

async function writeChange(name: FileName, saved: string, text: string): Promise<Done | Failed> {
  const change = await describeChange(saved, text)
  const { filePath: path } = name
  const written = await filesOf(name)('writeFile', { path, ...change })
  // `change` leaves out what the file on disk already has. A file that has gone needs the whole text.
  const isGone = written.error !== undefined && written.code === 'ENOENT'
  const { replaces } = change
  return isGone ? filesOf(name)('writeFile', { path, content: text, replaces }) : written
}

/** Writes a text that is not UTF-8 as bytes, since the host writes texts in UTF-8 alone. */
async function writeEncoded(name: FileName, saved: string, text: string, encoding: string) {
  const bytes = encodeText(text, encoding)
  if (!bytes) {
    const sign = findMissing(text, encoding)
    return { error: texts.t('preview.notInEncoding', { ns: 'layout', encoding, sign }) }
  }
  const now = await fetchBytes(name, LARGEST_TEXT)
  const isSame = now.error !== undefined || decodeText(now.bytes)?.text === saved
  if (!isSame) return { error: 'The file has changed.', code: 'CHANGED' }
  const data = await toBase64(new Blob([bytes]))
  return filesOf(name)('writeFileBinary', { path: name.filePath, data })
}

/** `mayReplace`: the user knows that somebody else has changed the file. */
async function write(name: FileName, mayReplace: boolean): Promise<Done | Failed> {
  const file = findFile(name)
  if (!file?.isModified) return { success: true }
  // The file was being read when the user saved, so they have not been asked whether to replace the newer version.
  if (file.isChangedOutside && !mayReplace) return { error: 'The file has changed.', code: 'CHANGED' }
  const { filePath: path, text, saved = '', encoding, changedBytes } = file
  let written: Done | Failed
  if (changedBytes) {
    const data = await changedBytes.build()
    await rememberWritten(name, data)
    written = await filesOf(name)('writeFileBinary', { path, data })
  } else {
    await text.prepare?.()
    written = encoding
      ? await writeEncoded(name, saved, String(text), encoding)
      : await writeChange(name, saved, String(text))
  }
  if (written.error === undefined) happen(name, { type: 'saved', text, changedBytes })
  return written
}
