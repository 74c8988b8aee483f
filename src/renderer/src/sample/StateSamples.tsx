/*
 * Shows badges, progress bars, an adjustable list beside an empty state, and an error state,
 * filled with fixed sample data. The one thing that changes at this level is the list's width: it
 * is held in state here, handed to both the list's container and the resize handle, and replaced
 * whenever the handle reports a new value. Everything else is written straight into the markup, so
 * the rows need no stores and can stand in any order.
 */
import { Check, FileText, Inbox, SquareTerminal } from 'lucide-react'
import { useState } from 'react'
import { Badge, Chip } from '../components/ui/Badge.tsx'
import { Button } from '../components/ui/Button.tsx'
import { Collapsible } from '../components/ui/Collapsible.tsx'
import { EmptyState, ErrorState } from '../components/ui/EmptyState.tsx'
import { Progress } from '../components/ui/Progress.tsx'
import { ResizeHandle } from '../components/ui/ResizeHandle.tsx'
import { Spinner } from '../components/ui/Spinner.tsx'
import { numbers, Row } from './Row.tsx'

/**
 * The 30 groups overfill the fixed height of their frame, so the list has to scroll by itself. The
 * file name has no space to break at, which leaves `truncate` to shorten it when the pane is
 * narrow.
 */
export function StateSamples() {
  // Starts at 220, the same number as the handle's `defaultValue`; change the two together. It
  // also has to lie within the handle's `min` of 140 and `max` of 420.
  const [width, setWidth] = useState(220)
  return (
    <>
      <Row title="Badges">
        <Badge>Draft 草稿</Badge>
        <Badge tone="accent">Plan</Badge>
        <Badge tone="success">
          <Check /> 已完成
        </Badge>
        <Badge tone="warning">Waiting</Badge>
        <Badge tone="danger">Failed</Badge>
        <Badge tone="info">3 new</Badge>
        <Badge tone="agent" live>
          working
        </Badge>
        <Chip tone="warning" live>
          2 pending
        </Chip>
        <Chip>
          <SquareTerminal /> 1 bg
        </Chip>
      </Row>
      <Row title="Progress">
        <Progress label="Upload" value={0.4} className="max-w-50" />
        <Progress label="Search" value={null} className="max-w-50" />
        <Progress label="Context" value={0.92} tone="danger" className="max-w-50" />
        <Spinner />
      </Row>
      <div className="mb-6 flex h-60 rounded-lg border border-line bg-surface">
        <div style={{ width }} className="shrink-0 overflow-y-auto p-2">
          {numbers(30).map((number) => (
            <Collapsible key={number} title={`Group ${number} 分组`} defaultOpen={number === 1}>
              <p className="truncate py-1 pl-5 text-ink-soft">
                <FileText className="mr-1.5 inline size-3.5" />
                a-very-long-file-name-without-any-space.config.ts
              </p>
            </Collapsible>
          ))}
        </div>
        <ResizeHandle
          label="Width of the list"
          pane="left"
          value={width}
          min={140}
          max={420}
          defaultValue={220}
          onValueChange={setWidth}
        />
        <EmptyState
          className="flex-1"
          icon={<Inbox />}
          title="No conversations yet 还没有会话"
          description="Start one to work on this folder."
          action={<Button variant="primary">New conversation</Button>}
        />
      </div>
      <ErrorState
        className="rounded-lg border border-line bg-surface"
        title="The skills could not be loaded"
        description="The server at skills.example.com did not answer within 15 seconds. Check the connection."
        onRetry={() => undefined}
      />
    </>
  )
}
