/** One conversation goes from service to service, through every preset and each format that it has models of. */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { readConversation } from '#tests/peers/model-server/read-conversation.ts'
import { type ModelPage, openModelPage } from '#tests/support/model-page.ts'
import { beginPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'
import type { ProviderPreset } from '../../stores/provider/presets/preset.ts'
import { builtinProviderPresets } from '../../stores/provider/presets.ts'
import type { ModelRecord } from '../../stores/provider/records.ts'
import type { ToolHandler } from '../tools/tool-types.ts'

let page: ModelPage
let parts: Awaited<ReturnType<typeof loadParts>>
// The modules are loaded only once the page is open, and Look is registered before the first
// question, since the scripted service calls it by that name.
beforeAll(async () => {
  page = await openModelPage()
  page.model.nameConversations('Named')
  parts = await loadParts()
  parts.toolRegistry.register(LOOK)
  await beginPage()
})
afterAll(() => page.close())

/**
 * Merges the exports of all modules into one object. Should two of them export the same name, the
 * later one would win.
 */
async function loadParts() {
  return {
    ...(await import('../../stores/chat-store.ts')),
    ...(await import('../../stores/provider-store.ts')),
    ...(await import('../../stores/settings-store.ts')),
    ...(await import('./tool-registry.ts')),
    ...(await import('./runs.ts')),
    ...(await import('./run-control.ts')),
    ...(await import('./send-message.ts')),
  }
}

/**
 * The same picture goes out with the question and comes back from the tool, so a format has to
 * carry it in both places.
 */
const picture = { base64: 'iVBORw0KGgo=', mediaType: 'image/png' }
const LOOK: ToolHandler = {
  definition: { name: 'Look', description: 'Look', inputSchema: { type: 'object', properties: {} } },
  execute: async () => [
    { type: 'text', text: 'seen' },
    { type: 'image', source: { type: 'base64', mediaType: picture.mediaType, data: picture.base64 } },
  ],
}

/** For each preset, the scripted service that refuses what the real one does. The others get the usual checks. */
const KINDS: Record<string, string> = {
  openai: 'openai',
  'azure-openai': 'azure',
  anthropic: 'claude',
  google: 'google',
  deepseek: 'deepseek',
  openrouter: 'openrouter',
  ollama: 'llama',
  moonshot: 'kimi',
  'codex-oauth': 'codex',
  mistral: 'mistral',
}

/** A provider of the user's own. */
const MISTRAL: ProviderPreset = {
  builtinId: 'mistral',
  name: 'Mistral',
  type: 'openai-chat',
  defaultBaseUrl: 'https://api.mistral.ai/v1',
  homepage: '',
  defaultModels: [],
}
/** Stands in for presets that leave the choice of models to the user. */
const OWN_MODEL: ModelRecord = { id: 'mine', name: 'Mine', enabled: true }

/**
 * One entry for each format of a preset, not for each model. Mistral has no default models, so it
 * takes OWN_MODEL, which names no type, and becomes the single entry "mistral, openai-chat".
 */
const ROADS = [...builtinProviderPresets, MISTRAL].flatMap((preset) => {
  const models = preset.defaultModels.length ? preset.defaultModels : [OWN_MODEL]
  const byType = Map.groupBy(models, (model) => model.type ?? preset.type)
  return [...byType].map(([type, [first = OWN_MODEL, ...others]]) => {
    // A model with a thinkingConfig is preferred, so that thoughts are tried wherever the format
    // has such a model.
    const model = [first, ...others].find(({ thinkingConfig }) => thinkingConfig) ?? first
    return { name: `${preset.builtinId}, ${type}`, preset, model }
  })
})

/** Makes this provider the active one; answers how its service signs thoughts. */
function choose(preset: ProviderPreset, model: ModelRecord): string {
  const { builtinId, defaultBaseUrl } = preset
  const kind = KINDS[builtinId] ?? 'any'
  // An empty address would make `new URL` throw, so a preset without one borrows a host here.
  const { hostname, pathname } = new URL(defaultBaseUrl || 'https://mine.openai.azure.com')
  // With the service's host name as its user part, the address begins like the real one, by which some services are known.
  const root = page.model.address.replace('//', `//${hostname}@`)
  // For Mistral, `api.mistral.ai@` stands before the local host and `/as/mistral/v1` behind it,
  // which names the kind in the path. Azure gets the root alone.
  const baseUrl = kind === 'azure' ? root : `${root}/as/${kind}${pathname}`
  const access = { authMode: 'apiKey' as const, baseUrl, apiKey: 'key', enabled: true, createdAt: 0 }
  // This replaces the whole list: the provider of the round before is gone, while its messages
  // stay in the conversation.
  parts.useProviderStore.setState({
    providers: [{ ...preset, ...access, id: builtinId, models: [model] }],
    activeProviderId: builtinId,
    activeModelId: model.id,
  })
  // The signature differs by kind, so a thought from one service reaches the next with a foreign
  // seal. Presets of the kind `any` share one.
  return `sealed-${kind}`
}

test('a conversation with tools, thoughts, pictures and a stop goes on at every service', async () => {
  parts.useSettingsStore.setState({ thinkingEnabled: true })
  const id = parts.useChatStore.getState().createSession('tavrin')
  const contentOf = () => JSON.stringify(parts.useChatStore.getState().getSessionMessages(id).slice(-2))
  for (const { name, preset, model } of ROADS) {
    const signature = choose(preset, model)
    const thought = [{ thinking: 'Hm' }, { thinking: '.', signature }]
    // The answer depends on what the request holds: a question without a result brings a call of
    // Look, and the request with the result brings the closing text.
    page.model.setScript((request) => {
      const { asked, result } = readConversation(request)
      if (asked === 'And now?') return [...thought, { text: 'I only beg' }, { wait: 'forever' }]
      return result === undefined
        ? [...thought, { text: 'A look.' }, { tool: 'Look' }]
        : [{ text: `Yes, ${name}` }]
    })
    await parts.sendMessage(
      'What is this?',
      [{ id: name, dataUrl: `data:image/png;base64,${picture.base64}`, mediaType: picture.mediaType }],
      undefined,
      id,
    )
    await vi.waitUntil(() => !parts.hasActiveSessionRun(id), SOON)
    expect(contentOf(), name).toContain(`Yes, ${name}`)
    await parts.sendMessage('And now?', [], undefined, id)
    // A run that ends too early ends the wait as well, so the check below fails with the content
    // and the name of the service instead of a timeout.
    await vi.waitUntil(() => contentOf().includes('I only beg') || !parts.hasActiveSessionRun(id), SOON)
    expect(contentOf(), name).toContain('I only beg')
    parts.abortSession(id)
    // The run must be over before the next round changes the provider. Whatever the stop has left
    // in the conversation goes to the next service.
    await vi.waitUntil(() => !parts.hasActiveSessionRun(id), SOON)
  }
}, 120_000)
