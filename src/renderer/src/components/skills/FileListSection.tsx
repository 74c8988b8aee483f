import { FileCode, FileText } from 'lucide-react'
import type { SkillFileEntry } from '#shared/services/skills.ts'
import { formatSize } from './format.ts'

const SCRIPT = /^\.(?:py|[cm]?[jt]s|sh|bash|ps1|bat|cmd|rb|pl)$/

export function FileListSection({
  title,
  count,
  files,
}: {
  title: string
  count: string
  files: SkillFileEntry[]
}) {
  return (
    <section aria-label={title}>
      <h3>
        {title} <span>({count})</span>
      </h3>
      <ul>
        {files.map(({ name, size, type }) => {
          const isScript = SCRIPT.test(type)
          const Icon = isScript ? FileCode : FileText
          return (
            <li
              key={name}
              className="skill-file"
              data-tone={isScript ? 'warning' : type === '.md' ? 'info' : undefined}
            >
              <Icon aria-hidden />
              <span className="truncate" title={name}>
                {name}
              </span>
              <span className="facts">{formatSize(size)}</span>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
