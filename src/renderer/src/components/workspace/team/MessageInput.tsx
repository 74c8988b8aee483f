import { Send } from 'lucide-react'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useKeptState } from '../../../hooks/use-kept-state.ts'
import { tellTeam } from '../../../lib/agent/teams/tell-team.ts'
import { IconButton } from '../../ui/Button.tsx'
import { Input } from '../../ui/Input.tsx'
import { isSubmitKey } from '../../ui/typing-keys.ts'

interface MessageInputProps {
  sessionId: string | undefined
  /** A member's name, or "all". */
  target: string
  /** Whether the member (for "all", anybody in the team) is still at work and will read the message. */
  isHeard: boolean
}

/**
 * The field for a message to the team. If the member stops while the user is writing, the text stays and goes to the lead.
 */
export function MessageInput({ sessionId, target, isHeard }: MessageInputProps) {
  const { t } = useTranslation(['tavrin', 'common'])
  const [text, setText] = useKeptState(`to ${sessionId} ${target}`, '')
  const field = useRef<HTMLInputElement>(null)
  const [isFocused, setFocused] = useState(false)
  const reader = isHeard ? target : t('team.people.lead')
  const hint =
    reader === 'all' ? t('team.broadcastPlaceholder') : t('team.messagePlaceholder', { name: reader })
  const content = text.trim()
  const send = () => {
    if (!content) return
    tellTeam(sessionId, target, content)
    setText('')
    field.current?.focus()
  }
  if (!isHeard && !text && !isFocused) return null
  return (
    <div className="flex gap-1">
      <Input
        ref={field}
        aria-label={hint}
        placeholder={hint}
        value={text}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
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
