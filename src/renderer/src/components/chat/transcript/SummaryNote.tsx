import { Archive } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { textsOf, type UnifiedMessage } from '../../../base/api/messages.ts'
import { MarkdownContent } from '../../markdown/MarkdownContent.tsx'
import { Step } from '../../ui/Step.tsx'

/** From here on the model knows what was said before only by this summary. */
export function SummaryNote({ content }: Pick<UnifiedMessage, 'content'>) {
  const { t } = useTranslation('chat')
  return (
    <div className="ui-steps">
      <Step mark={<Archive aria-hidden />} name={t('messageList.summary')}>
        <MarkdownContent text={textsOf(content).at(-1) ?? ''} />
      </Step>
    </div>
  )
}
