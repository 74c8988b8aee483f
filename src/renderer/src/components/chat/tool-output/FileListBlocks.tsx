/*
 * Shows the results of the two tools that list files: paths found by a pattern, and the content of
 * a folder. Each block parses the output once per text and draws rows in a `LongList`; output that
 * can't be parsed goes to `OutputBlock` as it is. A click on a file puts its path into the user's
 * message, while folders are plain rows.
 */
import { File, Folder, FolderTree } from 'lucide-react'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { Plate } from '../../ui/Plate.tsx'
import { InsertPathButton } from './InsertPathButton.tsx'
import { LongList } from './LongList.tsx'
import { OutputBlock } from './OutputBlock.tsx'
import { parseList, readPaths } from './parse-output.ts'

/** Files found by their names. */
export function GlobOutputBlock({ output }: { output: string }) {
  const { t } = useTranslation('chat')
  // An empty list is still a list: it gives a plate with a count of 0, and only a missing one
  // leads to the raw output.
  const paths = useMemo(() => readPaths(output), [output])
  if (!paths) return <OutputBlock output={output} />
  return (
    <Plate
      icon={<FolderTree aria-hidden />}
      title={t('toolCall.globMatches')}
      facts={t('toolCall.files', { count: paths.length })}
      actions={<CopyButton iconOnly text={paths.join('\n')} />}
    >
      <LongList items={paths}>
        {(path) => (
          <InsertPathButton key={path} path={path} className="output-row">
            <span className="truncate">{path}</span>
          </InsertPathButton>
        )}
      </LongList>
    </Plate>
  )
}

interface Entry {
  name: string
  type: string
  /**
   * When it is absent or empty, a click on the file inserts the name instead.
   */
  path?: string
}

/** What lies in a folder: its folders, then its files. */
export function LSOutputBlock({ output }: { output: string }) {
  const { t } = useTranslation('chat')
  // `entries` keeps the order of the output and is what the copy button takes; the two lists made
  // from it put folders first on the screen.
  const { entries, folders, files } = useMemo(() => {
    // Only the name is tested, and `?.` lets a null entry fail the test instead of throwing.
    const listed = parseList<Entry>(output, (entry) => typeof entry?.name === 'string')
    // Gives an empty list when nothing could be parsed, so the memo can finish before the check
    // below turns to the raw output.
    const ofType = (wanted: string) => listed?.filter(({ type }) => type === wanted) ?? []
    return { entries: listed, folders: ofType('directory'), files: ofType('file') }
  }, [output])
  if (!entries) return <OutputBlock output={output} />
  return (
    <Plate
      icon={<FolderTree aria-hidden />}
      title={t('toolCall.directoryListing')}
      facts={t('toolCall.foldersAndFiles', { folders: folders.length, files: files.length })}
      actions={<CopyButton iconOnly text={entries.map(({ name }) => name).join('\n')} />}
    >
      <LongList items={[...folders, ...files]}>
        {({ name, type, path }) =>
          type === 'directory' ? (
            <div key={name} className="output-row">
              <Folder aria-hidden />
              <span className="truncate">{name}/</span>
            </div>
          ) : (
            <InsertPathButton key={name} path={path || name} className="output-row">
              <File aria-hidden />
              <span className="truncate">{name}</span>
            </InsertPathButton>
          )
        }
      </LongList>
    </Plate>
  )
}
