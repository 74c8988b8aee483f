/** The page's own modules with running bots: the real host, platforms on this machine, and a model that plays their agents. */
import { expect, vi } from 'vitest'
import type { Session } from '#renderer/stores/chat/session.ts'
import type { PluginPatch } from '#shared/services/bots.ts'
import type { ChatPlatform } from '../peers/bots/platform-server.ts'
import { type ModelPage, openModelPage } from './model-page.ts'
import { beginPage } from './page-modules.ts'
import { SOON } from './soon.ts'

const loadParts = async () => ({
  ...(await import('#renderer/stores/agent-store.ts')),
  ...(await import('#renderer/stores/bot-store.ts')),
  ...(await import('#renderer/stores/chat-store.ts')),
  ...(await import('#renderer/stores/provider-store.ts')),
  ...(await import('#renderer/stores/settings-store.ts')),
  ...(await import('#renderer/base/ipc/ipc-client.ts')),
  ...(await import('#renderer/lib/agent/host-changes.ts')),
  ...(await import('#renderer/lib/agent/prompt/agent-system.ts')),
  ...(await import('#renderer/lib/agent/run-control.ts')),
  ...(await import('#renderer/lib/agent/send-message.ts')),
  ...(await import('#renderer/lib/bots/answer-bot-chats.ts')),
  ...(await import('#renderer/lib/jobs/carry-out-jobs.ts')),
  ...(await import('#renderer/lib/tools/families.ts')),
  ...(await import('#renderer/lib/tools/mcp-tools.ts')),
})

export interface BotPage extends ModelPage {
  parts: Awaited<ReturnType<typeof loadParts>>
  /** In the order of the platforms. */
  botIds: string[]
  configure(botId: string | undefined, patch: PluginPatch): Promise<void>
  /** The conversation that belongs to this chat, as the page has it. */
  findSession(chatId: string): Session | undefined
  soon<Value>(check: () => Value): Promise<Awaited<Value>>
}

export async function openBotPage(...peers: ChatPlatform[]): Promise<BotPage> {
  const page = await openModelPage({ env: Object.assign({}, ...peers.map(({ env }) => env)) })
  page.model.nameConversations('Named')
  const parts = await loadParts()
  await parts.registerAllTools()
  await beginPage()
  parts.useSettingsStore.getState().updateSettings({ language: 'en' })
  await page.chooseModel()
  for (const start of [
    parts.followSystems,
    parts.followHostChanges,
    parts.offerMcpTools,
    parts.answerBotChats,
    parts.carryOutJobs,
  ])
    start()

  const soon = <Value>(check: () => Value) => vi.waitFor(check, SOON) as Promise<Awaited<Value>>
  const { loadPlugins, updatePlugin, startPlugin } = parts.usePluginStore.getState()
  await loadPlugins()
  const { plugins } = parts.usePluginStore.getState()
  const botIds = peers.map((peer) => plugins.find(({ type }) => type === peer.type)?.id ?? '')
  for (const [index, id] of botIds.entries()) {
    await updatePlugin(id, { enabled: true, config: peers[index]?.config ?? {} })
    await startPlugin(id)
    await soon(() => expect(parts.usePluginStore.getState().pluginStatuses[id]?.status).toBe('running'))
  }
  return {
    ...page,
    parts,
    botIds,
    soon,
    findSession: (chatId) =>
      parts.useChatStore
        .getState()
        .sessions.find(({ externalChatId }) => externalChatId?.endsWith(`:${chatId}`)),
    configure: (botId = '', patch) => updatePlugin(botId, patch),
    async close() {
      await page.close()
      await Promise.all(peers.map((peer) => peer.close()))
    },
  }
}
