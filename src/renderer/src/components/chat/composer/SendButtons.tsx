import { SendHorizontal, Square, Trash2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { formatTokens } from '../../../base/api/usage.ts'
import { useDebouncedTokens } from '../../../hooks/use-debounced-tokens.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { clearMessages } from '../../session-list/delete-session.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { confirm } from '../../ui/confirm.ts'
import { Tooltip } from '../../ui/Tooltip.tsx'
import { ContextRing } from './ContextRing.tsx'
import { focusComposer } from './composer-field.ts'
import type { Draft } from './draft.ts'

interface SendButtonsProps {
  sessionId: string | null
  draft: Draft
  canSend: boolean
  isStreaming: boolean
  onSend(): void
  onStop?: (() => void) | undefined
}

/** The right end of the composer: how full the context is, how long the draft, and the buttons that clear, stop and send. */
export function SendButtons({ sessionId, draft, canSend, isStreaming, onSend, onStop }: SendButtonsProps) {
  const { t } = useTranslation('chat')
  const { t: common } = useTranslation('common')
  // Pasted texts are counted apart from the typed one, so that typing does not count a pasted megabyte again.
  const tokens = useDebouncedTokens(draft.text) + useDebouncedTokens(draft.longTexts.join('\n\n'))
  return (
    <>
      {sessionId && <ContextRing sessionId={sessionId} />}
      {tokens > 0 && (
        <span className="composer-tokens">
          {formatTokens(tokens)} {common('unit.tokens', { count: tokens })}
        </span>
      )}
      {sessionId && !isStreaming && <ClearButton sessionId={sessionId} />}
      {onStop && (
        <IconButton
          variant="stop"
          label={t('input.stopTooltip')}
          icon={<Square fill="currentColor" className="size-3" />}
          onClick={onStop}
        />
      )}
      <Tooltip content={t(isStreaming ? 'composer.sendWhileRunning' : 'input.sendTooltip')}>
        <Button variant="primary" icon={<SendHorizontal aria-hidden />} disabled={!canSend} onClick={onSend}>
          {common('action.start')}
        </Button>
      </Tooltip>
    </>
  )
}

/** This button takes the place of the Stop button and may get a click that was meant for it: hence the question. */
function ClearButton({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation('chat', { keyPrefix: 'input' })
  const { t: common } = useTranslation('common')
  const isEmpty = useChatStore(({ sessions }) => !sessions.find(({ id }) => id === sessionId)?.messageCount)
  if (isEmpty) return null
  const clear = async () => {
    // The button disappears with the messages, and would take the focus with it.
    focusComposer()
    const isMeant = await confirm({
      title: t('clearConfirmTitle'),
      description: t('clearConfirmDesc'),
      confirmLabel: common('action.clear'),
      variant: 'destructive',
    })
    if (isMeant) await clearMessages(sessionId)
  }
  return (
    <IconButton className="composer-clear" icon={<Trash2 />} label={t('clearConversation')} onClick={clear} />
  )
}
