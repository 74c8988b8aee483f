/** The page's wire formats, the real host and a scripted model server, joined for a test. */
import type { UnifiedMessage } from '#renderer/base/api/messages.ts'
import type { ProviderConfig, StreamEvent, ToolDefinition } from '#renderer/base/api/provider.ts'
import { type ModelServer, startModelServer } from '../peers/model-server/model-server.ts'
import type { Application, StartOptions } from './application.ts'
import { startApplicationForPage } from './page-modules.ts'

export interface ModelPage {
  app: Application
  model: ModelServer
  /** Sends a conversation and gives every event of the answer; its failure, if any, comes as the last one. */
  ask(type: ProviderConfig['type'], question: Question): Promise<StreamEvent[]>
  /** Makes the scripted server the only provider, with one model, so that it answers the page's conversations. */
  chooseModel(apiKey?: string): Promise<void>
  close(): Promise<void>
}

export interface Question {
  messages?: UnifiedMessage[]
  tools?: ToolDefinition[]
  config?: Partial<ProviderConfig>
  signal?: AbortSignal
  onEvent?(event: StreamEvent): void
}

export async function openModelPage(options?: StartOptions): Promise<ModelPage> {
  const [app, model] = await Promise.all([startApplicationForPage(options), startModelServer()])
  const { createProvider, registerAllProviders } = await import('#renderer/base/api/registry.ts')
  registerAllProviders()

  return {
    app,
    model,
    async ask(type, { messages = [userSays('Hello')], tools = [], config, signal, onEvent }) {
      const baseUrl = type === 'anthropic' ? model.address : `${model.address}/v1`
      const complete = { type, apiKey: 'test-key', model: 'test-model', baseUrl, ...config }
      const events: StreamEvent[] = []
      for await (const event of createProvider(complete).sendMessage(messages, tools, complete, signal)) {
        events.push(event)
        onEvent?.(event)
      }
      return events
    },
    async chooseModel(apiKey = 'key') {
      const { useProviderStore } = await import('#renderer/stores/provider-store.ts')
      const models = [{ id: 'scripted', name: 'scripted', enabled: true }]
      const connection = { type: 'openai-chat' as const, baseUrl: `${model.address}/v1`, apiKey }
      useProviderStore.setState({
        providers: [{ id: 'ours', name: 'Ours', enabled: true, createdAt: 0, ...connection, models }],
        activeProviderId: 'ours',
        activeModelId: 'scripted',
      })
    },
    async close() {
      const { ipcClient } = await import('#renderer/base/ipc/ipc-client.ts')
      ipcClient.close()
      await Promise.all([app.close(), model.close()])
    },
  }
}

let messages = 0
export const userSays = (content: UnifiedMessage['content']): UnifiedMessage => says('user', content)
export const modelSays = (content: UnifiedMessage['content']): UnifiedMessage => says('assistant', content)

const says = (role: UnifiedMessage['role'], content: UnifiedMessage['content']): UnifiedMessage => ({
  id: `message-${++messages}`,
  role,
  content,
  createdAt: messages,
})

/** The events as tests compare them, without what differs from run to run. */
export function withoutTimes(events: StreamEvent[]): object[] {
  return events
    .filter(({ type }) => type !== 'request_debug')
    .map((event) => (event.type === 'message_end' ? { ...event, timing: undefined } : event))
}
