import { Pencil, UserRound } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { blocksOf, type ImageBlock, textsOf, type UnifiedMessage } from '../../../base/api/messages.ts'
import { formatTokens } from '../../../base/api/usage.ts'
import { useChatActions } from '../../../hooks/use-chat-actions.ts'
import { useDebouncedTokens } from '../../../hooks/use-debounced-tokens.ts'
import { Button } from '../../ui/Button.tsx'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { MessageFrame } from '../../ui/MessageFrame.tsx'
import { MessageTime } from '../transcript/MessageTime.tsx'
import { MessageEditor } from './MessageEditor.tsx'
import { MessagePictures } from './MessagePictures.tsx'
import { extractPlainText } from './plain-text.ts'
import './user-message.css'
import { WrittenText } from './WrittenText.tsx'

export interface UserMessageProps {
  message: UnifiedMessage
  /** The last that the user has written, while no answer is: it can be worded differently. */
  isLast: boolean
}

/** Shorter messages need no count. */
const LONG_ENOUGH_TO_COUNT = 50

export function UserMessage({ message, isLast }: UserMessageProps) {
  const { t } = useTranslation('chat')
  const { editAndResend } = useChatActions()
  const [isEditing, setEditing] = useState(false)
  const [isLookedAt, setLookedAt] = useState(false)
  const editButton = useRef<HTMLButtonElement>(null)
  const { id, content, createdAt } = message
  const text = useMemo(() => extractPlainText(content), [content])
  const name = t('userMessage.you')

  const closeEditor = () => {
    setEditing(false)
    // The button is only drawn again with the next picture.
    requestAnimationFrame(() => editButton.current?.focus())
  }
  const save = (edited: string) => {
    closeEditor()
    // It may have stood open while the conversation went on.
    if (edited && edited !== text) void editAndResend(edited, id)
  }
  return (
    <MessageFrame
      speaker="user"
      aria-label={name}
      avatar={<UserRound />}
      name={name}
      time={<MessageTime at={createdAt} />}
      onPointerEnter={() => setLookedAt(true)}
      onFocus={() => setLookedAt(true)}
      actions={
        !isEditing && (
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
                onClick={() => setEditing(true)}
              >
                {t('userMessage.edit')}
              </Button>
            )}
          </span>
        )
      }
    >
      {isEditing ? (
        <MessageEditor text={text} onSave={save} onCancel={closeEditor} />
      ) : (
        <>
          <MessagePictures pictures={extractImages(content)} />
          {text && <WrittenText text={text} />}
        </>
      )}
    </MessageFrame>
  )
}

const extractImages = (content: UnifiedMessage['content']): ImageBlock[] =>
  blocksOf({ content }).filter((block) => block.type === 'image')

/** Counted when somebody looks, since a conversation has hundreds of messages. */
function TokenCount({ text }: { text: string }) {
  const { t } = useTranslation('common')
  const count = useDebouncedTokens(text, 0)
  return <span className="facts">{count > 0 && `${formatTokens(count)} ${t('unit.tokens')}`}</span>
}
