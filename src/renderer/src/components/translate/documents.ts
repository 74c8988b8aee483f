/** Documents whose text is to be translated, chosen in a dialog or dropped on the page. */
import { toast } from 'sonner'
import { getFilePath } from '../../base/ipc/file-path.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { orFailed } from '../../base/ipc/or-failed.ts'
import { tellWhileWorking } from '../../lib/tell-while-working.ts'
import { replaceTexts } from '../../lib/translate/replace-texts.ts'
import { formatNumber } from '../../locales/combine.ts'
import type { translatePage } from '../../locales/en/layout/translate-page.ts'
import { fileFailure } from '../../locales/file-failure.ts'
import { texts } from '../../locales/texts.ts'

const say = (key: keyof typeof translatePage.document, values?: object) =>
  texts.t(`translatePage.document.${key}`, { ns: 'layout', ...values })

const EXTENSIONS = 'docx md markdown txt html htm csv json xml yaml yml srt vtt po ts js tsx jsx'.split(' ')

export async function chooseDocument(): Promise<void> {
  const filters = [
    { name: say('filter'), extensions: EXTENSIONS },
    { name: say('allFiles'), extensions: ['*'] },
  ]
  const { path } = await ipcClient.invoke('FsService.selectFile', { filters })
  if (path !== undefined) await loadDocument(path)
}

export async function dropDocument([file, ...others]: File[]): Promise<void> {
  if (!file) return
  const path = await getFilePath(file)
  if (path === null) {
    toast.error(say('notRead', { name: file.name }), { description: say('noPath') })
    return
  }
  if ((await loadDocument(path)) && others.length) toast.info(say('onlyOne', { name: file.name }))
}

/** In characters. A longer text holds up the page with each letter that is typed into it. */
const LONGEST_TEXT = 1_000_000

let latest = 0

/** Gives whether the document's text is on the page now. */
async function loadDocument(path: string): Promise<boolean> {
  const request = ++latest
  const name = path.split(/[\\/]/).at(-1) ?? path
  // Reading a large Word file takes a few seconds.
  const answer = await tellWhileWorking(say('reading', { name }), () =>
    orFailed(() => ipcClient.invoke('FsService.readDocument', { path, as: 'markdown' })),
  )
  // The user has chosen another document while this one was being read.
  if (request !== latest) return false

  const fail = (description: string) => {
    toast.error(say('notRead', { name }), { description })
    return false
  }
  if (answer.error !== undefined)
    return fail(answer.code === 'NOT_TEXT' ? say('notText') : fileFailure(answer))
  // The text gets the line ends that the text field uses.
  const content = answer.content.replace(/\r\n?/g, '\n')
  // A document of scanned pages has no text.
  if (!content.trim()) return fail(say('noText'))
  if (content.length > LONGEST_TEXT) {
    const [count, most] = [content.length, LONGEST_TEXT].map(formatNumber)
    return fail(say('tooLong', { count, most }))
  }
  replaceTexts({ sourceText: content, selectedFile: { path, name } }, 'textReplaced')
  return true
}
