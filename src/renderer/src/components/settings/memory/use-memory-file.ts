/** The file and the text that is being edited. Every failure is told, and takes nothing from what was typed. */
import { useCallback, useEffect, useState } from 'react'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { FsService } from '#shared/services/fs.ts'
import { resolveGlobalMemoryPath } from '../../../lib/agent/prompt/memory-files.ts'
import { ipcClient } from '../../../lib/ipc/ipc-client.ts'
import { hashText } from '../../../lib/tools/known-texts.ts'
import { texts } from '../../../locales/texts.ts'
import { confirm } from '../../ui/confirm.ts'
import { DEFAULT_GLOBAL_MEMORY_TEMPLATE } from './memory-template.ts'

interface MemoryFile {
  path?: string | undefined
  /** What was read last, or written. */
  saved: string
  isMissing: boolean
  savedAt?: Date
}

export function useMemoryFile() {
  const [file, setFile] = useState<MemoryFile>({ saved: '', isMissing: false })
  const [text, setText] = useState('')
  const [doing, setDoing] = useState<'loading' | 'saving' | undefined>('loading')

  const load = useCallback(async () => {
    setDoing('loading')
    try {
      const read = await readMemory()
      setFile((before) => ({ ...before, ...read }))
      if (read.saved !== undefined) setText(read.saved)
    } catch (error) {
      toast.error(texts.t('memory.loadFailed', { ns: 'settings', error: errorMessage(error) }))
    } finally {
      setDoing(undefined)
    }
  }, [])

  useEffect(() => void load(), [load])

  const save = async () => {
    if (!file.path) return tellNoPath()
    setDoing('saving')
    try {
      if (!(await writeMemory(file.path, text, file.isMissing ? '' : file.saved))) return
      setFile({ path: file.path, saved: text, isMissing: false, savedAt: new Date() })
      toast.success(texts.t('memory.saved', { ns: 'settings' }))
    } catch (error) {
      toast.error(texts.t('memory.saveFailed', { ns: 'settings', error: errorMessage(error) }))
    } finally {
      setDoing(undefined)
    }
  }

  return { ...file, text, setText, doing, load, save }
}

async function readMemory(): Promise<Partial<MemoryFile>> {
  const path = await resolveGlobalMemoryPath(ipcClient)
  if (!path) {
    tellNoPath()
    return { path: undefined, saved: '', isMissing: false }
  }
  const answer = await ipcClient.invoke('FsService.readText', { path })
  if (answer.error === undefined) return { path, saved: answer.content, isMissing: false }
  if (answer.code === 'ENOENT') return { path, saved: DEFAULT_GLOBAL_MEMORY_TEMPLATE, isMissing: true }
  toast.error(texts.t('memory.loadFailed', { ns: 'settings', error: answer.error }))
  return { path }
}

/** False when an agent has written the file meanwhile and the user wants to keep that. */
async function writeMemory(path: string, content: string, before: string): Promise<boolean> {
  const write = (args: Parameters<FsService['writeFile']>[0]) => ipcClient.invoke('FsService.writeFile', args)
  let answer = await write({ path, content, replaces: await hashText(before) })
  if (answer.error !== undefined && answer.code === 'CHANGED') {
    const title = texts.t('memory.changedConfirm', { ns: 'settings' })
    if (!(await confirm({ title, variant: 'destructive' }))) return false
    answer = await write({ path, content })
  }
  if (answer.error !== undefined) throw new Error(answer.error)
  return true
}

function tellNoPath(): void {
  toast.error(texts.t('memory.resolvePathFailed', { ns: 'settings' }))
}
