import { UsersRound } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { textsOf, type UnifiedMessage } from '../../../base/api/messages.ts'
import { MarkdownContent } from '../../markdown/MarkdownContent.tsx'
import { Collapsible } from '../../ui/Collapsible.tsx'
import { ToneBox } from '../../ui/ToneBox.tsx'

/** What teammates have reported to the agent; closed, since the agent's answer follows. */
export function TeamNotification({ content }: Pick<UnifiedMessage, 'content'>) {
  const { t } = useTranslation(['chat', 'tavrin'])
  const nameOf = (sender: string) => (sender === 'user' ? t('tavrin:team.people.user') : sender)
  const { senders, body } = readReports(textsOf(content).join('\n'), nameOf)
  return (
    <ToneBox tone="agent" mark={<UsersRound aria-hidden />}>
      <Collapsible title={senders.join(', ') || t('teamEvent.teammate')}>
        <MarkdownContent text={body} />
      </Collapsible>
    </ToneBox>
  )
}

const HEADER = /(?:^|\n\n)\[Team message from (.+?)\]:\n/g

/** Reports that came close together are one message. Most begin with the name of their sender; the others get it here. */
function readReports(text: string, nameOf: (sender: string) => string) {
  const senders = [...text.matchAll(HEADER)].map(([, name = '']) => nameOf(name))
  const body = text.replace(HEADER, (header, name, at) => {
    const isNamed = text.startsWith(`**${name}**`, at + header.length)
    return `\n\n${isNamed ? '' : `**${nameOf(name)}**: `}`
  })
  return { senders: [...new Set(senders)], body: body.trim() }
}
