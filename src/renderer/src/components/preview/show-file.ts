import { texts } from '../../locales/texts.ts'
import { confirm } from '../ui/confirm.ts'
import { type FileName, keyOf, shortName } from './file-name.ts'
import { followFile } from './follow-file.ts'
import { countView, dropUnused, findFile, happen } from './open-files.ts'
import { readFile } from './read-file.ts'

/** By file, the function that stops following it. All views of a file share one watch. */
const watches = new Map<string, () => void>()

/** Keeps the file's state up to date with the disk until the last view of it is gone. */
export function showFile(name: FileName, readsBytes: boolean): () => void {
  const key = keyOf(name)
  if (countView(name, readsBytes, 1) === 1) {
    watches.set(
      key,
      followFile(name, (hasChanged) => readFile(name, { hasChanged })),
    )
  }
  return () => {
    if (countView(name, readsBytes, -1)) return
    watches.get(key)?.()
    watches.delete(key)
  }
}

/** Called by the reload button. Unsaved edits are discarded only when the user agrees. */
export async function reloadFile(name: FileName): Promise<void> {
  const isSure =
    !findFile(name)?.isModified ||
    (await confirm({
      title: texts.t('preview.reloadTitle', { ns: 'layout' }),
      description: texts.t('preview.reloadQuestion', { ns: 'layout', fileName: shortName(name.filePath) }),
      confirmLabel: texts.t('preview.discard', { ns: 'layout' }),
      variant: 'destructive',
    }))
  if (isSure) await readFile(name, { isWanted: true })
}

export function discardEdits(name: FileName): void {
  happen(name, { type: 'discarded' })
  dropUnused(name)
}
