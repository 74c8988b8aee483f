import { Check } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { ToolCallView } from '../tool-call/call-view.ts'
import { pathOf, textOf } from '../tool-call/tool-input.ts'
import { GlobOutputBlock, LSOutputBlock } from './FileListBlocks.tsx'
import { GrepOutputBlock } from './GrepOutputBlock.tsx'
import { ImageOutputBlock } from './ImageOutputBlock.tsx'
import { OutputBlock } from './OutputBlock.tsx'
import { hasImageBlocks, outputAsString, readMcpText } from './output-content.ts'
import { ReadOutputBlock } from './ReadOutputBlock.tsx'
import { TaskListOutputBlock } from './TaskOutputBlocks.tsx'
import './tool-output.css'

/** The result of a call, in the form that its tool has for it. */
export function ToolOutput({ call: { name, input, output } }: { call: ToolCallView }) {
  const whole = outputAsString(output)
  const text = whole && name.startsWith('mcp__') ? readMcpText(whole) : whole
  switch (name) {
    case 'TaskCreate':
    case 'TaskUpdate':
    case 'TaskGet':
    case 'AskUserQuestion':
      return null
    case 'Edit':
    case 'MultiEdit':
    case 'Write':
    case 'Delete':
      return output === undefined ? null : <Applied />
  }
  if (output !== undefined && hasImageBlocks(output)) {
    return (
      <>
        {text && <OutputBlock output={text} />}
        <ImageOutputBlock output={output} />
      </>
    )
  }
  if (!text) return null
  switch (name) {
    case 'Read':
      return (
        <ReadOutputBlock
          output={text}
          filePath={pathOf(input)}
          isPart={(input.offset ?? input.limit ?? null) !== null}
        />
      )
    case 'Grep':
      return <GrepOutputBlock output={text} pattern={textOf(input.pattern)} />
    case 'Glob':
      return <GlobOutputBlock output={text} />
    case 'LS':
      return <LSOutputBlock output={text} />
    case 'TaskList':
      return <TaskListOutputBlock output={text} />
    default:
      return <OutputBlock output={text} />
  }
}

/** What did not succeed shows as an error of its call. */
function Applied() {
  const { t } = useTranslation('chat')
  return (
    <p className="flex items-center gap-1.5 text-xs text-success">
      <Check aria-hidden className="size-3.5" />
      {t('toolCall.appliedSuccessfully')}
    </p>
  )
}
