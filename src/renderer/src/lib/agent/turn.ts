/** All that can keep a message from being sent is asked before anything changes. */
import { isFullyLoaded, type Session } from '../../stores/chat/session.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { findUsable } from '../../stores/provider/choices.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { untilLoaded } from '../../stores/when-loaded.ts'
import { tellRefusal } from './model-refusal.ts'
import { getRunSteps } from './run-steps.ts'
import type { ChatQuestion } from './side.ts'
import { prepareTurnModel, type TurnModel } from './turn-model.ts'

export interface Turn extends TurnModel {
  session: Session
  /** Who has written in a bot's chat, where that has begun the turn. */
  asked?: ChatQuestion
}

/**
 * Answers nothing when the session cannot work now; the user has been told why. A session that is only summed up needs no
 * more than its model.
 */
export async function prepareTurn(sessionId: string, isForWork = true): Promise<Turn | undefined> {
  const find = (id: string | null) => findSession(useChatStore.getState(), id)
  // The page does not know a session that the host has just made, nor an old one right after the start.
  if (!find(sessionId)) await useChatStore.getState().loadSessionRow(sessionId)
  if (!find(sessionId)) return undefined
  const model = await findTurnModel(find(sessionId))
  if (!model) return undefined

  const store = useChatStore.getState()
  await store.loadSessionMessages(sessionId)
  for (const { check } of isForWork ? getRunSteps() : []) {
    const session = find(sessionId)
    if (session && check && !(await check(session))) return undefined
  }
  const session = find(sessionId)
  // If its earlier messages could not be read, the model would answer as if the conversation began here.
  if (!session || !isFullyLoaded(session)) return undefined
  const { providerId, model: modelId } = model.config
  // A provider that takes the place of one that is off or gone becomes the session's own with its first answer.
  const hasOwn = session.pluginId || findUsable(useProviderStore.getState(), session.providerId)
  if (!hasOwn && providerId) store.updateSessionModel(sessionId, providerId, modelId)
  return { ...model, config: { ...model.config, sessionId }, session }
}

/** Also for a conversation that is yet to be made. Answers nothing when no model can answer; the user has been told why. */
export async function findTurnModel(session?: Session): Promise<TurnModel | undefined> {
  // A user who writes as soon as the window is there must not hear that no provider is set up.
  for (const store of [useProviderStore, useSettingsStore]) await untilLoaded(store)
  const model = await prepareTurnModel(session)
  if (!('refused' in model)) return model
  tellRefusal(model.refused)
  return undefined
}
