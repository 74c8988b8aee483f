/**
 * The memory file and its text in the editor. Unsaved text outlives the panel, so that the user can look at another one
 * meanwhile, and no failure loses it.
 */
import { useCallback, useEffect, useState } from 'react'
import { toast } from 'sonner'
import { create } from 'zustand'
import type { FsService } from '#shared/services/fs.ts'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { asFailed, orThrow } from '../../../base/ipc/or-failed.ts'
import { hashText } from '../../../base/ipc/text-change.ts'
import { resolveGlobalMemoryPath } from '../../../lib/agent/prompt/memory-files.ts'
import { fileFailure } from '../../../locales/file-failure.ts'
import { texts } from '../../../locales/texts.ts'
import { beforePageEnds, keepEdits } from '../../preview/open-files.ts'
import { asEdited, asInFile } from '../../preview/viewers/line-ends.ts'
import { confirm } from '../../ui/confirm.ts'

interface MemoryFile {
  /**
   * Undefined before the first load and when no path could be resolved. Without it nothing can be
   * saved.
   */
  path?: string | undefined
  /** The file's text as it was last read or written, with its own line ends. */
  saved: string
  /**
   * When true, `saved` holds the template and not the content of a file, so it must not be used as
   * what is on the disk.
   */
  isMissing: boolean
}

/**
 * Lives outside the component, which is why the text is still there when the panel is opened
 * again.
 */
const useEditor = create<MemoryFile & { text: string }>()(() => ({ saved: '', isMissing: false, text: '' }))

/**
 * Compares in the form that the editor uses, so that line ends alone do not count as an edit.
 * Without an argument it reads the state at the time of the call.
 */
export const isMemoryEdited = ({ text, saved } = useEditor.getState()) => text !== asEdited(saved)

const setText = (text: string) => useEditor.setState({ text })
const reset = () => setText(asEdited(useEditor.getState().saved))

/** When the page ends, unsaved text joins the other unsaved files, about which the next page asks the user. */
beforePageEnds.push(() => {
  const { path, text, saved, isMissing } = useEditor.getState()
  if (!path || !isMemoryEdited()) return
  // For a missing file no earlier content is passed on, since the template was never written.
  keepEdits({ filePath: path }, { text: asInFile(saved, text), saved: isMissing ? undefined : saved })
})

const explain = (error: unknown) => fileFailure(asFailed(error))

export function useMemoryFile() {
  const editor = useEditor()
  const [savedAt, setSavedAt] = useState<Date>()
  // Starts as `loading` when the effect below is going to load, so that the first render does not
  // show an empty editor.
  const [doing, setDoing] = useState<'loading' | 'saving' | undefined>(() =>
    isMemoryEdited() ? undefined : 'loading',
  )

  const load = useCallback(async () => {
    setDoing('loading')
    try {
      const read = await readMemory()
      // Merges into the store. After a failed read the result has only a path, so the text,
      // `saved` and `isMissing` stay as they were, and the editor is not reset.
      useEditor.setState(read)
      if (read.saved !== undefined) reset()
    } catch (error) {
      toast.error(texts.t('memory.loadFailed', { ns: 'settings', error: explain(error) }))
    } finally {
      setDoing(undefined)
    }
  }, [])

  // Unsaved text from an earlier visit is kept; loading would replace it.
  useEffect(() => {
    if (!isMemoryEdited()) void load()
  }, [load])

  const reload = async () => {
    const t = texts.getFixedT(null, 'layout', 'preview')
    const isSure =
      !isMemoryEdited() ||
      (await confirm({
        title: t('reloadTitle'),
        description: t('reloadQuestion', { fileName: 'MEMORY.md' }),
        confirmLabel: t('discard'),
        variant: 'destructive',
      }))
    if (isSure) await load()
  }

  const save = async () => {
    // Taken once for the whole save, so what is written and what is then recorded as saved are the
    // same text.
    const { path, text, saved, isMissing } = editor
    if (!path) return tellNoPath()
    setDoing('saving')
    const content = asInFile(saved, text)
    try {
      if (!(await writeMemory(path, content, isMissing ? '' : saved))) return
      // The editor's text is left alone: what was typed during the write stays and counts as
      // unsaved.
      useEditor.setState({ saved: content, isMissing: false })
      setSavedAt(new Date())
      toast.success(texts.t('memory.saved', { ns: 'settings' }))
    } catch (error) {
      toast.error(texts.t('memory.saveFailed', { ns: 'settings', error: explain(error) }))
    } finally {
      setDoing(undefined)
    }
  }

  return { ...editor, isEdited: isMemoryEdited(editor), savedAt, setText, doing, reload, save, reset }
}

async function readMemory(): Promise<Partial<MemoryFile>> {
  const path = await resolveGlobalMemoryPath()
  if (!path) {
    tellNoPath()
    // An empty `saved` makes `load` clear the editor, unlike a failed read, which leaves `saved`
    // out.
    return { path: undefined, saved: '', isMissing: false }
  }
  const answer = await ipcClient.invoke('FsService.readText', { path })
  if (answer.error === undefined) return { path, saved: answer.content, isMissing: false }
  // A file that does not exist is no failure here: its template becomes the text, and the first
  // save creates the file.
  if (answer.code === 'ENOENT')
    return { path, saved: texts.t('memory.template', { ns: 'settings' }), isMissing: true }
  toast.error(texts.t('memory.loadFailed', { ns: 'settings', error: fileFailure(answer) }))
  return { path }
}

/** Writes the memory file. False when an agent has changed it meanwhile and the user wants to keep that version. */
async function writeMemory(path: string, content: string, before: string): Promise<boolean> {
  const write = (args: Parameters<FsService['writeFile']>[0]) => ipcClient.invoke('FsService.writeFile', args)
  // The hash stands for the content that the editor started from, which lets the service notice a
  // change made since. For a missing file that is the empty text.
  let answer = await write({ path, content, replaces: await hashText(before) })
  if (answer.error !== undefined && answer.code === 'CHANGED') {
    const title = texts.t('memory.changedConfirm', { ns: 'settings' })
    const confirmLabel = texts.t('preview.replace', { ns: 'layout' })
    if (!(await confirm({ title, variant: 'destructive', confirmLabel }))) return false
    // Without `replaces` the write is unconditional, as the user has just agreed to it.
    answer = await write({ path, content })
  }
  // Any other failure, also one of the second write, is thrown here and reported by `save`.
  orThrow(answer)
  return true
}

function tellNoPath(): void {
  toast.error(texts.t('memory.resolvePathFailed', { ns: 'settings' }))
}
