import type { ReactNode } from 'react'

interface ToolItemProps {
  name: string
  description: string
  /** Badges beside the name. */
  tags?: ReactNode
  /** At the right end of the name's line. */
  end?: ReactNode
  /** Names of parameters or tools. */
  chips?: string[]
}

export function ToolItem({ name, description, tags, end, chips = [] }: ToolItemProps) {
  return (
    <li className="workspace-tool">
      <p className="flex items-center gap-1.5">
        <b>{name}</b>
        {tags}
        {end && <span className="ml-auto text-xs text-ink-faint">{end}</span>}
      </p>
      <p className="line-clamp-2 text-ink-faint">{description}</p>
      {chips.length > 0 && (
        <p className="flex flex-wrap gap-1">
          {chips.map((chip) => (
            <code key={chip}>{chip}</code>
          ))}
        </p>
      )}
    </li>
  )
}
