import { Clock } from 'lucide-react'
import { textsOf, type UnifiedMessage } from '../../base/api/messages.ts'
import { MarkdownContent } from '../markdown/MarkdownContent.tsx'
import { ToneBox } from '../ui/ToneBox.tsx'

/** What a scheduled job has brought into the conversation. */
export function JobResult({ content }: Pick<UnifiedMessage, 'content'>) {
  const text = textsOf(content).join('\n')
  const [, heading, body = text] = /^<system-reminder>\n(.*?)\n<\/system-reminder>\s*(.*)$/s.exec(text) ?? []
  // Only the job's name is taken from the heading, since the text itself tells how the job went.
  const name = /["「](.*)["」]/.exec(heading ?? '')?.[1]
  return (
    <ToneBox tone="agent" mark={<Clock aria-hidden />} title={name ?? heading}>
      <MarkdownContent text={body} />
    </ToneBox>
  )
}
