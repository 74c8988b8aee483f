import { Send } from 'lucide-react'
import { useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { useKeptState } from '../../../hooks/use-kept-state.ts'
import { sendTeamMessage } from '../../../lib/agent/teams/messages.ts'
import { IconButton } from '../../ui/Button.tsx'
import { Input } from '../../ui/Input.tsx'
import { isSubmitKey } from '../../ui/typing-keys.ts'

interface MessageInputProps {
  sessionId: string | undefined
  /** A member's name, or "all". */
  target: string
}

export function MessageInput({ sessionId, target }: MessageInputProps) {
  const { t } = useTranslation(['tavrin', 'common'])
  const [text, setText] = useKeptState(`to ${sessionId} ${target}`, '')
  const field = useRef<HTMLInputElement>(null)
  const isToAll = target === 'all'
  const hint = isToAll ? t('team.broadcastPlaceholder') : t('team.messagePlaceholder', { name: target })
  const content = text.trim()
  const send = () => {
    if (!content) return
    sendTeamMessage(sessionId, {
      from: 'user',
      to: target,
      type: isToAll ? 'broadcast' : 'message',
      content,
    })
    setText('')
    field.current?.focus()
  }
  return (
    <div className="flex gap-1">
      <Input
        ref={field}
        aria-label={hint}
        placeholder={hint}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => {
          if (!isSubmitKey(event)) return
          event.preventDefault()
          send()
        }}
      />
      <IconButton label={t('common:action.send')} icon={<Send />} disabled={!content} onClick={send} />
    </div>
  )
}
