import { Pencil, UserRound } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { blocksOf, type ImageBlock, textsOf, type UnifiedMessage } from '../../../base/api/messages.ts'
import { formatTokens } from '../../../base/api/usage.ts'
import { useChatActions } from '../../../hooks/use-chat-actions.ts'
import { useDebouncedTokens } from '../../../hooks/use-debounced-tokens.ts'
import { useKeptState } from '../../../hooks/use-kept-state.ts'
import { listAtDesk } from '../../../lib/agent/side.ts'
import { isRealUserMessage } from '../../../stores/chat/transcript.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { BotIcon } from '../../bots/PluginIcon.tsx'
import { Button } from '../../ui/Button.tsx'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { confirm } from '../../ui/confirm.ts'
import { MessageFrame } from '../../ui/MessageFrame.tsx'
import { focusComposer } from '../composer/composer-field.ts'
import { splitLongText } from '../composer/long-text.ts'
import { MessageTime } from '../transcript/MessageTime.tsx'
import { MessageEditor } from './MessageEditor.tsx'
import { MessagePictures } from './MessagePictures.tsx'
import { extractPlainText } from './plain-text.ts'
import './user-message.css'
import { WrittenText } from './WrittenText.tsx'

export interface UserMessageProps {
  message: UnifiedMessage
  /** The last message that the user has written, which can be edited while no answer is being written. */
  isLast: boolean
}

/** In characters. Shorter messages show no token count. */
const LONG_ENOUGH_TO_COUNT = 50

export function UserMessage({ message, isLast }: UserMessageProps) {
  const { t } = useTranslation('chat')
  const { editAndResend } = useChatActions()
  const [isLookedAt, setLookedAt] = useState(false)
  const editButton = useRef<HTMLButtonElement>(null)
  const { id, content, createdAt, source } = message
  const sessionId = useChatStore((state) => state.activeSessionId)
  const [edited, setEdited] = useKeptState<string | undefined>(`edited ${sessionId} ${id}`, undefined)
  const text = useMemo(() => extractPlainText(content), [content])
  const [editable, rest] = useMemo(() => splitLongText(text), [text])
  const isFromChat = source === 'bot'
  const chat = useChatStore((state) => (isFromChat ? state.getActiveSession()?.title : undefined))
  const botId = useChatStore((state) => (isFromChat ? state.getActiveSession()?.pluginId : undefined))
  const name = chat ?? t('userMessage.you')

  const closeEditor = () => {
    setEdited(undefined)
    // Waits for the next frame, since the edit button is drawn again only then.
    requestAnimationFrame(() => editButton.current?.focus())
  }
  const save = async () => {
    const next = ((edited?.trim() ?? '') + rest).trim()
    const isChanged = next && next !== text
    if (isChanged && hasLaterQuestions(id)) {
      const question = { title: t('userMessage.replaceLater'), description: t('userMessage.laterGoToo') }
      if (!(await confirm(question))) return
    }
    if (!isChanged) return closeEditor()
    setEdited(undefined)
    // The edited message is replaced by a new one. Without this, the focus would go to the message before it, and the list
    // would scroll there.
    focusComposer()
    // Reopens the editor with the text if it could not be sent.
    if (!(await editAndResend(next, id))) setEdited(edited)
  }
  return (
    <MessageFrame
      speaker="user"
      aria-label={name}
      avatar={isFromChat ? <BotIcon id={botId} size={18} /> : <UserRound />}
      name={name}
      time={<MessageTime at={createdAt} />}
      onPointerEnter={() => setLookedAt(true)}
      onFocus={() => setLookedAt(true)}
      actions={
        edited === undefined && (
          <span className="under-pointer">
            {text.length > LONG_ENOUGH_TO_COUNT && (
              <TokenCount text={isLookedAt ? textsOf(content).join('\n') : ''} />
            )}
            <CopyButton text={text} />
            {isLast && (
              <Button
                ref={editButton}
                variant="ghost"
                size="sm"
                icon={<Pencil aria-hidden />}
                onClick={() => setEdited(editable)}
              >
                {t('userMessage.edit')}
              </Button>
            )}
          </span>
        )
      }
    >
      {/* The pictures stay visible during an edit, since they are sent along with the changed text. */}
      <MessagePictures pictures={extractImages(content)} />
      {edited === undefined ? (
        text && <WrittenText text={text} />
      ) : (
        <MessageEditor
          text={edited}
          hiddenCount={rest.length}
          onTextChange={setEdited}
          onSave={save}
          onCancel={closeEditor}
        />
      )}
    </MessageFrame>
  )
}

/** Whether the user has written more since this message: its editor may have stood open while the conversation went on. */
function hasLaterQuestions(messageId: string): boolean {
  const session = useChatStore.getState().getActiveSession()
  if (!session) return false
  const { messages } = session
  const later = messages.slice(messages.findIndex(({ id }) => id === messageId) + 1)
  // An edit in a copy of a bot's conversation also removes the messages that came from the chat.
  return listAtDesk(session, later).some((other) => isRealUserMessage(other) || other.source === 'bot')
}

const extractImages = (content: UnifiedMessage['content']): ImageBlock[] =>
  blocksOf({ content }).filter((block) => block.type === 'image')

/** Tokens are counted only when somebody looks at the message, since a conversation has hundreds of them. */
function TokenCount({ text }: { text: string }) {
  const { t } = useTranslation('common')
  const count = useDebouncedTokens(text, 0)
  return <span className="facts">{count > 0 && `${formatTokens(count)} ${t('unit.tokens')}`}</span>
}
