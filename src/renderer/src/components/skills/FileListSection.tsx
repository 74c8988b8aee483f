/*
 * Draws a titled list of a skill's files with an icon and a size for each. With reading given,
 * files whose text can be read become buttons that report the chosen name to the caller, which
 * holds the choice; otherwise the names are plain text.
 */
import { FileCode, FileText } from 'lucide-react'
import type { SkillFileEntry } from '#shared/services/skills.ts'
import { withNote } from '../../locales/combine.ts'
import { walkRows } from '../settings/page/walk-rows.ts'
import { formatSize } from './format.ts'

/**
 * Tested against a type that includes its dot, in lower case: ".mjs" and ".cts" count as scripts,
 * ".tsx" and ".PY" do not.
 */
const SCRIPT = /^\.(?:py|[cm]?[jt]s|sh|bash|ps1|bat|cmd|rb|pl)$/

interface FileListProps {
  title: string
  /**
   * Text that the caller has already put together, not a bare number of files.
   */
  count: string
  files: SkillFileEntry[]
  /** Only given where the files' texts can be read beside the list. */
  reading?: { shown: string; isText(name: string): boolean; show(name: string): void }
}

export function FileListSection({ title, count, files, reading }: FileListProps) {
  return (
    <section aria-label={title}>
      <h3>
        {title}
        <span>{withNote('', String(count))}</span>
      </h3>
      <ul onKeyDown={walkRows}>
        {files.map(({ name, size, type }) => {
          const isScript = SCRIPT.test(type)
          const Icon = isScript ? FileCode : FileText
          // False for every file when reading is missing. The shown file's button is the one that
          // Tab reaches; the others have tabIndex -1.
          const isShown = reading?.shown === name
          return (
            <li
              key={name}
              className="skill-file"
              data-tone={isScript ? 'warning' : type === '.md' ? 'info' : undefined}
            >
              <Icon aria-hidden />
              {reading?.isText(name) ? (
                <button
                  type="button"
                  className="ui-row-main truncate"
                  title={name}
                  aria-current={isShown || undefined}
                  tabIndex={isShown ? 0 : -1}
                  onClick={() => reading.show(name)}
                >
                  {name}
                </button>
              ) : (
                <span className="truncate" title={name}>
                  {name}
                </span>
              )}
              <span className="facts">{formatSize(size)}</span>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
