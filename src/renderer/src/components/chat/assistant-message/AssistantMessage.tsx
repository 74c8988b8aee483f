/*
 * Draws one answer of the assistant in a message frame. Its content is first brought into blocks,
 * which decide whether anything is drawn at all, how many tool calls are counted and what the
 * content component gets. The plain text is derived separately from the same content, for the copy
 * button and the facts below the answer, and stays empty until the answer is whole. Whether tool
 * calls are shown is state of the message component: the toggle changes it, and the content
 * component receives it.
 */
import { ChevronsDownUp, ChevronsUpDown } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ContentBlock, UnifiedMessage } from '../../../base/api/messages.ts'
import { getLastDebugInfo } from '../../../base/api/request-debug.ts'
import { failuresOf } from '../../../locales/answer-failure.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { BotIcon } from '../../bots/PluginIcon.tsx'
import { ModelIcon } from '../../models/icons/ModelIcon.tsx'
import { Button } from '../../ui/Button.tsx'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { MessageFrame } from '../../ui/MessageFrame.tsx'
import { MessageTime } from '../transcript/MessageTime.tsx'
import type { ToolResults } from '../transcript/renderable-messages.ts'
import { IsStoredContext, useIsStored } from '../use-open-while.ts'
import { AnswerContent } from './AnswerContent.tsx'
import { AnswerFacts } from './AnswerFacts.tsx'
import './assistant-message.css'
import { DebugToggleButton } from './DebugToggleButton.tsx'
import { toPlainText } from './plain-text.ts'
import { useAnswerModel } from './use-answer-model.ts'

export interface AssistantMessageProps {
  message: UnifiedMessage
  /** Being written right now. */
  isStreaming: boolean
  /** The results of the tools that this message has called. */
  toolResults: ToolResults | undefined
}

export function AssistantMessage({ message, isStreaming, toolResults }: AssistantMessageProps) {
  const { id, content, createdAt, usage } = message
  // React needs the same hooks in the same order on every render, so all of them stand above the
  // early return below.
  const model = useAnswerModel(message)
  const isForChat = message.source === 'bot'
  const isStored = useIsStored(id, isStreaming)
  const [areToolsShown, setToolsShown] = useState(true)
  // A string would become a new array on every render. The memo keeps the same blocks until the
  // content changes.
  const blocks = useMemo(() => toBlocks(content), [content])
  // While the answer grows, its content changes again and again, and the whole text would be built
  // anew each time.
  const text = useMemo(() => (isStreaming ? '' : toPlainText(content)), [isStreaming, content])
  // Counts single calls, not groups of them. The toggle appears from the second call on.
  const callCount = blocks.filter(({ type }) => type === 'tool_use').length
  // The answer was stopped before its first word.
  if (!isStreaming && blocks.every(isBlank)) return null

  // An answer without any text, such as one that only failed, offers its failures for copying
  // instead, one on each line.
  return (
    <MessageFrame
      speaker="assistant"
      aria-label={model.name}
      avatar={
        <ModelIcon icon={model.record?.icon} modelId={model.id} providerBuiltinId={model.providerBuiltinId} />
      }
      name={isForChat ? <Delivered name={model.name} /> : model.name}
      time={<MessageTime at={createdAt} />}
      actions={
        <>
          {!isStreaming && <HoverActions messageId={id} text={text || failuresOf(message).join('\n')} />}
          {callCount >= 2 && (
            <ToolsToggle
              count={callCount}
              areShown={areToolsShown}
              onToggle={() => setToolsShown(!areToolsShown)}
            />
          )}
        </>
      }
    >
      <IsStoredContext value={isStored}>
        <AnswerContent
          content={blocks}
          isStreaming={isStreaming}
          areToolsShown={areToolsShown}
          toolResults={toolResults}
          isForChat={isForChat}
        />
      </IsStoredContext>
      <AnswerFacts text={text} usage={isStreaming ? undefined : usage} prices={model.record} />
    </MessageFrame>
  )
}

/** The model's name with the bot's icon, for an answer that was also sent to the people of the bot's chat. */
function Delivered({ name }: { name: string }) {
  const { t } = useTranslation('chat')
  // The bot is that of the active conversation, as the message itself is not passed in here.
  const botId = useChatStore((state) => state.getActiveSession()?.pluginId)
  return (
    <>
      {name} <BotIcon id={botId} size={14} className="answer-delivered" />
      <span className="sr-only">{t('bots.delivered')}</span>
    </>
  )
}

/** Nothing shows for a thought that its provider hides, or for a stop without any text before it. */
function isBlank(block: ContentBlock): boolean {
  if (block.type === 'text') return !block.text.trim()
  if (block.type === 'thinking') return !block.thinking.trim()
  // Any other block counts as visible, such as a tool call, a failure or a cut-off at the length
  // limit. One of them is enough to keep the message.
  return block.type === 'cut_off' && block.reason === 'stopped'
}

const toBlocks = (content: UnifiedMessage['content']): ContentBlock[] => {
  if (typeof content !== 'string') return content
  // "Hi" gives one text block and an empty string gives none. Without blocks, a finished answer is
  // not drawn.
  return content ? [{ type: 'text', text: content }] : []
}

function HoverActions({ messageId, text }: { messageId: string; text: string }) {
  const devMode = useSettingsStore((state) => state.devMode)
  // This is read while rendering and not subscribed to, so information that is recorded later
  // shows only with the next render.
  const debugInfo = devMode ? getLastDebugInfo(messageId) : undefined
  return (
    <span className="under-pointer">
      {debugInfo && <DebugToggleButton debugInfo={debugInfo} />}
      {text && <CopyButton text={text} />}
    </span>
  )
}

interface ToolsToggleProps {
  count: number
  areShown: boolean
  onToggle(): void
}

function ToolsToggle({ count, areShown, onToggle }: ToolsToggleProps) {
  const { t } = useTranslation('chat')
  return (
    <Button
      variant="ghost"
      size="sm"
      icon={areShown ? <ChevronsDownUp aria-hidden /> : <ChevronsUpDown aria-hidden />}
      aria-expanded={areShown}
      onClick={onToggle}
    >
      {t(areShown ? 'assistantMessage.collapseToolCalls' : 'assistantMessage.showToolCalls', { count })}
    </Button>
  )
}
