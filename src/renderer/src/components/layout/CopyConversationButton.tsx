/*
 * Copies the conversation on screen and answers the click with a tick in place of the clipboard.
 * `copy` hands the active session's id to `copyConversation`, whose result decides how long the
 * tick stays. While a message is streaming the button is disabled.
 */
import { Check, ClipboardCopy } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { copyConversation } from '../../lib/session-export/export-session.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { IconButton } from '../ui/Button.tsx'

const SHOWN_MS = 2000

export function CopyConversationButton() {
  const { t } = useTranslation('layout')
  const isStreaming = useChatStore((state) => state.streamingMessageId !== null)
  const [isCopied, setCopied] = useState(false)

  const copy = async () => {
    // Read at the click, so the button need not render again when another conversation opens.
    const { activeSessionId } = useChatStore.getState()
    if (!activeSessionId) return
    setCopied(true)
    // The tick disappears at once when copying has failed. `copyConversation` has told the user why.
    if (await copyConversation(activeSessionId)) setTimeout(() => setCopied(false), SHOWN_MS)
    else setCopied(false)
  }
  return (
    <IconButton
      label={isCopied ? t('layout.copied') : t('layout.copyAll')}
      icon={isCopied ? <Check className="text-success" /> : <ClipboardCopy />}
      disabled={isStreaming}
      onClick={() => void copy()}
    />
  )
}
