import { type ReactNode, useContext } from 'react'
import { useTranslation } from 'react-i18next'
import { Spinner } from '../../ui/Spinner.tsx'
import { StatusDot } from '../../ui/StatusDot.tsx'
import { Step } from '../../ui/Step.tsx'
import { IsStoredContext, useOpenWhile } from '../use-open-while.ts'
import type { ToolCallView } from './call-view.ts'
import { inputSummary, viewOf } from './tool-views.tsx'
import { useToolLabel } from './use-tool-label.ts'

export interface ToolCallGroupProps {
  toolName: string
  items: ToolCallView[]
  /**
   * Set while the agent may still call the same tool again. The group then stays open: folding it between two rounds would
   * remove its cards and bring them back each time.
   */
  mayGrow?: boolean
  /** A card for each call. */
  children: ReactNode
}

/** Calls of one tool in a row, on one line: open while they work, closed once they are done. */
export function ToolCallGroup({ toolName, items, mayGrow = false, children }: ToolCallGroupProps) {
  const { t } = useTranslation('chat')
  const status = groupStatus(items)
  // Looks at every call, since `status` may be the "error" of an earlier one. A completed call is over, even if its command
  // goes on in the background for hours.
  const isActive = items.some((item) => ACTIVE.has(item.status) && !item.completedAt)
  const [isOpen, setOpen] = useOpenWhile(
    isActive || mayGrow,
    useContext(IsStoredContext),
    `group ${items[0]?.toolUseId}`,
  )
  const label = viewOf(toolName)?.inARow
  const name = useToolLabel(toolName)
  return (
    <Step
      mark={<StatusDot status={status} label={t(`toolCall.callStatus.${status}`)} />}
      name={
        label ? t(`toolGroup.${label}`, { count: countItems(toolName, items) }) : `${name} × ${items.length}`
      }
      badge={isActive && <Spinner className="size-3" />}
      open={isOpen}
      onOpenChange={setOpen}
    >
      <div className="ui-steps">{children}</div>
    </Step>
  )
}

const ACTIVE = new Set<ToolCallView['status']>(['running', 'streaming', 'pending_approval', 'waiting'])

/** A group shows the first of these states that any of its calls has: what went wrong comes first. */
const BY_WEIGHT = ['error', 'running', 'streaming', 'pending_approval', 'waiting', 'unknown'] as const

export function groupStatus(items: ToolCallView[]): ToolCallView['status'] {
  const found = new Set(items.map((item) => item.status))
  return BY_WEIGHT.find((status) => found.has(status)) ?? 'completed'
}

/** Counts a file that was read twice as one. */
function countItems(toolName: string, items: ToolCallView[]): number {
  if (toolName !== 'Read') return items.length
  return new Set(items.map(({ input }) => inputSummary('Read', input)).filter(Boolean)).size
}
