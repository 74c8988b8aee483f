/*
 * Sums up a conversation in short lines: its messages and turns, its age, the tools and sub-agents
 * used, the tools approved for now, and the model. The figures are counted from the messages in
 * the chat store, while approvals come from the agent store. Lines whose count is zero are left
 * out. Running commands and token usage follow as blocks that decide for themselves whether they
 * appear.
 */
import { Brain, Clock, Cpu, MessageCircle, ShieldCheck, Wrench } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useShallow } from 'zustand/react/shallow'
import { useIsAtWork } from '../../../hooks/use-is-at-work.ts'
import { withNote } from '../../../locales/combine.ts'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { shownProviderName } from '../../../stores/provider/shown-name.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { useAnsweringModel } from '../../models/use-answering-model.ts'
import { Fact } from './Fact.tsx'
import { RunningCommands } from './RunningCommands.tsx'
import { countMessages, describeAge, describeSpan } from './session-facts.ts'
import { UsageBlock } from './UsageBlock.tsx'

export function SessionInfo({ sessionId }: { sessionId: string }) {
  // Of the two namespaces the first is the default, so keys of the second need the "common:"
  // prefix. The separate `common` is for describeAge and describeSpan, which look up their keys
  // without a prefix.
  const { t, i18n } = useTranslation(['tavrin', 'common'])
  const { t: common } = useTranslation('common')
  // countMessages builds a new record on each call. useShallow compares its fields, so an answer
  // that only grows in length, while the figures stay the same, does not draw this again.
  const { spoken, turns, toolCalls, subAgentRuns, span } = useChatStore(
    useShallow((state) => countMessages(state.getSessionMessages(sessionId))),
  )
  const createdAt = useChatStore((state) => state.getActiveSession()?.createdAt ?? 0)
  const approved = useAgentStore((state) => state.approvedToolNames)
  // The approval of a tool holds as long as the agent or its team is at work.
  const allowed = useIsAtWork(sessionId) ? approved : []
  // `spoken` leaves out system messages and tool results, so it can be lower than the number of
  // stored messages. The time line has two or three parts: for messages that span 62 minutes it
  // ends with "1h2m session", while a single message has a span of 0 and drops that part.
  return (
    <section className="workspace-section">
      <h4 className="workspace-heading">{t('context.sessionInfo')}</h4>
      <Fact icon={<MessageCircle />}>
        {spoken} {t('common:unit.messages', { count: spoken })}
        <span className="text-ink-faint">
          {withNote('', `${turns} ${t('common:unit.turns', { count: turns })}`)}
        </span>
      </Fact>
      <Fact icon={<Clock />}>
        {[
          t('context.created', { time: new Date(createdAt).toLocaleDateString(i18n.language) }),
          describeAge(createdAt, Date.now(), common),
          ...(span ? [describeSpan(span, common)] : []),
        ].join(' · ')}
      </Fact>
      {toolCalls > 0 && <Fact icon={<Wrench />}>{t('context.toolCalls', { count: toolCalls })}</Fact>}
      {subAgentRuns > 0 && <Fact icon={<Brain />}>{t('context.subAgentRuns', { count: subAgentRuns })}</Fact>}
      {allowed.length > 0 && (
        <Fact icon={<ShieldCheck />}>{t('context.autoApproved', { count: allowed.join(', ') })}</Fact>
      )}
      <ModelFact />
      <RunningCommands />
      <UsageBlock sessionId={sessionId} />
    </section>
  )
}

/**
 * The model that answers comes first. Where it or its provider is not found, the value from the
 * settings takes its place, each independently of the other, so the line still names what was
 * chosen.
 */
function ModelFact() {
  const settings = useSettingsStore(useShallow(({ provider, model }) => ({ provider, model })))
  const { provider, model } = useAnsweringModel()
  return (
    <Fact icon={<Cpu />}>
      <span className="block truncate">
        {withNote(model?.name ?? settings.model, provider ? shownProviderName(provider) : settings.provider)}
      </span>
    </Fact>
  )
}
