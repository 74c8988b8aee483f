/** The real host with running bots. A test takes the place of the page, and of the people in the chats. */
import { setTimeout as sleep } from 'node:timers/promises'
import { expect } from 'vitest'
import type { PluginSessionTask, PluginState } from '#shared/services/bots.ts'
import type { ChatPlatform } from '../peers/bots/platform-server.ts'
import { type Application, type StartOptions, startApplication } from './application.ts'
import { SOON } from './soon.ts'

export interface RunningBot<Platform extends ChatPlatform> {
  id: string
  peer: Platform
  /** What the host has sent to the page, whose place the test takes. */
  tasks: PluginSessionTask[]
  states: PluginState[]
  /** Waits until the bot is connected to its platform. */
  runs(): Promise<void>
  send(chatId: string, content: string): Promise<unknown>
}

/** Works like `vi.waitFor`, which only tests can call, while measurements need it too. */
export async function soon<Value>(check: () => Value): Promise<Awaited<Value>> {
  for (const until = Date.now() + SOON.timeout; ; await sleep(50)) {
    try {
      return await check()
    } catch (error) {
      if (Date.now() > until) throw error
    }
  }
}

/** Starts the host with one bot for each of `peers`, in the same order. */
export async function startBots<Platforms extends ChatPlatform[]>(
  peers: [...Platforms],
  options: StartOptions = {},
): Promise<{ app: Application; bots: { [Index in keyof Platforms]: RunningBot<Platforms[Index]> } }> {
  const env = Object.assign({}, ...peers.map((peer) => peer.env), options.env)
  const app = await startApplication({ ...options, env })
  const known = await app.invoke('PluginHost.listPlugins')
  const bots = peers.map((peer) => {
    const id = known.find(({ type }) => type === peer.type)?.id ?? ''
    const states: PluginState[] = []
    const bot: RunningBot<ChatPlatform> = {
      id,
      peer,
      tasks: [],
      states,
      runs: () => soon(() => expect(states.at(-1)?.status).toBe('running')),
      send: (chatId, content) =>
        app.invoke('PluginHost.execPlugin', {
          pluginId: id,
          action: 'sendMessage',
          params: { chatId, content },
        }),
    }
    return bot
  })
  const find = (pluginId: string) => bots.find(({ id }) => id === pluginId)
  app.on('PluginHost.autoReplyTask', (task) => find(task.pluginId)?.tasks.push(task))
  app.on('PluginHost.pluginEvent', (state) => find(state.pluginId)?.states.push(state))
  app.on('PluginHost.stopAnswers', ({ requestId }) => app.send('PluginHost.answersStopped', { requestId }))
  for (const { id, peer, runs } of bots) {
    await app.invoke('PluginHost.updatePlugin', { id, patch: { enabled: true, config: peer.config } })
    expect(await app.invoke('PluginHost.startPlugin', id)).toEqual({ success: true })
    await runs()
  }
  return { app, bots: bots as never }
}
