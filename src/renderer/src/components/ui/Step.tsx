import { ChevronRight } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import type { Tone } from './Badge.tsx'

export interface StepProps {
  /** In the margin: a `StatusDot`, or an icon, which takes the colour of `tone`. */
  mark: ReactNode
  name: ReactNode
  /** The name of a file is drawn stronger than that of a tool. */
  isFile?: boolean
  /** What the step is about, in the code font; its end is cut when there is no room. */
  summary?: ReactNode
  badge?: ReactNode
  /** Measured things: times, counts. */
  facts?: ReactNode
  /** Stands in the place of the arrow. */
  end?: ReactNode
  tone?: Tone | undefined
  /** Gives the line the background of running work. */
  isRunning?: boolean
  open?: boolean
  defaultOpen?: boolean
  onOpenChange?(open: boolean): void
  /** What hangs below the line once it is opened. Without it the line is no button. */
  children?: ReactNode
}

/** One line of the record. Several stand in a `<div className="ui-steps">`, also within each other. */
export function Step({ open, defaultOpen = false, onOpenChange, children, ...line }: StepProps) {
  const id = useId()
  const [ownOpen, setOwnOpen] = useState(defaultOpen)
  const [isMovedByUser, setMovedByUser] = useState(false)
  const isOpen = open ?? ownOpen
  const content = children === undefined || children === null || children === false ? null : children

  const toggle = () => {
    setMovedByUser(true)
    setOwnOpen(!isOpen)
    onOpenChange?.(!isOpen)
  }
  return (
    <div className="ui-step" data-tone={line.tone}>
      {content ? (
        <button
          type="button"
          className="ui-step-line"
          data-running={line.isRunning || undefined}
          aria-expanded={isOpen}
          aria-controls={isOpen ? id : undefined}
          onClick={toggle}
        >
          <LineContent {...line} end={line.end ?? <ChevronRight aria-hidden className="ui-step-chevron" />} />
        </button>
      ) : (
        <div className="ui-step-line" data-running={line.isRunning || undefined}>
          <LineContent {...line} />
        </div>
      )}
      {content && isOpen && (
        <div id={id} className="ui-hanging" data-grows={isMovedByUser || undefined}>
          {content}
        </div>
      )}
    </div>
  )
}

function LineContent({ mark, name, isFile, summary, badge, facts, end }: StepProps) {
  return (
    <>
      <span className="ui-mark">{mark}</span>
      <span className="ui-step-name truncate" data-kind={isFile ? 'file' : undefined}>
        {name}
      </span>
      {summary && <span className="ui-step-summary truncate">{summary}</span>}
      {badge}
      {facts && <span className="facts">{facts}</span>}
      {end}
    </>
  )
}

/** Why a step failed; hangs below its line. */
export function StepError({ title, children }: { title?: string | undefined; children: ReactNode }) {
  return (
    <p className="ui-step-error">
      {title && <b>{title}</b>}
      {children}
    </p>
  )
}
