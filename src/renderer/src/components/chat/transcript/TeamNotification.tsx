import { UsersRound } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { UnifiedMessage } from '../../../base/api/messages.ts'
import { MarkdownContent } from '../../markdown/MarkdownContent.tsx'
import { Collapsible } from '../../ui/Collapsible.tsx'
import { ToneBox } from '../../ui/ToneBox.tsx'

/** What teammates have reported to the agent; closed, since the agent's answer follows. */
export function TeamNotification({ content }: Pick<UnifiedMessage, 'content'>) {
  const { t } = useTranslation('chat')
  const { sender, body } = readReport(typeof content === 'string' ? content : JSON.stringify(content))
  return (
    <ToneBox tone="agent" mark={<UsersRound aria-hidden />}>
      <Collapsible title={sender ?? t('teamEvent.teammate')}>
        <MarkdownContent text={body} />
      </Collapsible>
    </ToneBox>
  )
}

/** Several reports may come as one message: the first names the sender. */
function readReport(text: string): { sender: string | undefined; body: string } {
  const header = /^\[Team message from (.+?)\]:\n?/.exec(text)
  return { sender: header?.[1], body: header ? text.slice(header[0].length) : text }
}
