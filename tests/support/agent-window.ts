/** The application with a scripted model chosen and a conversation in which agents work on an empty folder. */
import { mkdtemp } from 'node:fs/promises'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { type ModelServer, startModelServer } from '../peers/model-server/model-server.ts'
import { type Application, type StartOptions, startApplication } from './application.ts'
import { openWindow, sendMessage, startBrowser } from './browser.ts'

export interface AgentWindow {
  app: Application
  model: ModelServer
  browser: Browser
  page: Page
  folder: string
  send(text: string): Promise<void>
  close(): Promise<void>
}

/**
 * `others` gives further conversations. They are stored before the window opens, which then takes the host over from `app`.
 */
export async function openAgentWindow(
  moreSettings?: object,
  others: (folder: string) => { id: string; title: string; mode: string }[] = () => [],
  options?: StartOptions & { names?: ModelNames },
): Promise<AgentWindow> {
  const [browser, model] = await Promise.all([startBrowser(), startModelServer()])
  model.nameConversations('Work')
  const settings = {
    ...JSON.parse(options?.files?.['settings.json'] ?? '{}'),
    'mendril-settings': { state: { language: 'en', ...moreSettings }, version: 0 },
  }
  const app = await startApplication({
    ...options,
    files: {
      ...options?.files,
      ...configFor(`${model.address}/v1`, options?.names),
      'settings.json': JSON.stringify(settings),
    },
  })
  const folder = await mkdtemp(join(app.home, 'work-'))
  const session = { id: 'work', title: 'Work', mode: 'tavrin', workingFolder: folder }
  for (const shown of [...others(folder), session]) {
    await app.invoke('DbService.createSession', { ...shown, createdAt: 1, updatedAt: 1 })
  }
  // Auto-approve in the settings file counts only with this secret, which the window stores when its switch is used.
  if (Object(moreSettings).autoApprove)
    await app.invoke('SecretStore.set', { owner: 'settings', field: 'autoApprove', value: 'on' })
  const page = await openWindow(browser, app.address)
  const window: AgentWindow = {
    app,
    model,
    browser,
    page,
    folder,
    send: (text) => sendMessage(page, text),
    async close() {
      await browser.close()
      // A test may have replaced `window.app` after a restart.
      await Promise.all([model.close(), window.app.close()])
    },
  }
  return window
}

interface ModelNames {
  provider: string
  model: string
  seesPictures?: boolean
  /** A second model of the same provider. */
  another?: string
}

/** The file `config.json`, in which the scripted model is chosen. */
export function configFor(baseUrl: string, names: ModelNames = { provider: 'Scripted', model: 'scripted' }) {
  const { seesPictures: supportsVision = false, another } = names
  const model = {
    id: names.model,
    name: names.model,
    enabled: true,
    ...(supportsVision && { supportsVision }),
  }
  const provider = {
    id: 'scripted',
    name: names.provider,
    type: 'openai-chat',
    apiKey: 'key',
    baseUrl,
    enabled: true,
  }
  const state = {
    providers: [
      {
        ...provider,
        models: another ? [model, { ...model, id: another, name: another }] : [model],
        createdAt: 0,
      },
    ],
    activeProviderId: provider.id,
    activeModelId: model.id,
  }
  return { 'config.json': JSON.stringify({ 'Zenthari-providers': { state, version: 0 } }) }
}
