/** The user's bots, in `plugins.json`. Of each platform there is always one, which begins switched off. */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { nanoid } from 'nanoid'
import { pathOfBot, pathOfChat, pathOfOwner } from '#shared/bot-chats.ts'
import type {
  PluginInstance,
  PluginPatch,
  PluginPermissions,
  PluginProviderDescriptor,
} from '#shared/services/bots.ts'
import { fillUrlSecrets, takesUrlSecrets, urlToKeep } from '#shared/url-secrets.ts'
import { getDataDir } from '../data-directory.ts'
import { fitFields } from '../fit-fields.ts'
import type { Host } from '../host.ts'
import { openJsonFile } from '../json-file.ts'
import { openRecords } from '../records.ts'
import { findProvider, PLUGIN_PROVIDERS } from './providers.ts'

const SECRET_KEYS = new Set(
  PLUGIN_PROVIDERS.flatMap(({ configSchema }) => configSchema)
    .filter(({ type }) => type === 'secret')
    .map(({ key }) => key),
)

/** Holds what the bot's owner has put there for all of its chats. Stays when the bot is removed. */
export const getBotFolder = (id: string) => join(getDataDir(), ...pathOfBot(id))
/** Where the agent of one chat works. */
export const getChatFolder = (id: string, chatId: string) => join(getDataDir(), ...pathOfChat(id, chatId))
export const getOwnerFolder = (id: string, chatId: string) => join(getDataDir(), ...pathOfOwner(id, chatId))

export function openBotList(host: Pick<Host, 'whenStopping'>) {
  const file = openJsonFile<unknown[]>(host, join(getDataDir(), 'plugins.json'), {
    empty: [],
    parse: (value) => (Array.isArray(value) ? value : undefined),
  })
  const records = openRecords<PluginInstance>({ file, owner: 'plugin', secretsOf, withSecrets, mend })

  return {
    /** The bots without their keys, as they stand in the file. */
    read: records.read,
    find: records.find,

    async list(): Promise<PluginInstance[]> {
      await records.change(complete)
      return records.readWithSecrets()
    },

    add: (bot: PluginInstance) => records.add(fitToProvider(tidy(bot))),

    /** Answers the changed bot without its keys, or undefined when there is no such bot. */
    async update(id: string, patch: PluginPatch): Promise<PluginInstance | undefined> {
      const change = tidy(patch)
      if ('name' in patch && !patch.name?.trim()) {
        const bot = (await records.read()).find((known) => known.id === id)
        change.name = findProvider(bot?.type ?? '')?.displayName ?? 'Bot'
      }
      // A model belongs to its provider, so a bot whose provider is cleared loses its model too.
      const clearsModel = 'providerId' in patch && !patch.providerId
      return records.update(id, clearsModel ? { ...change, model: null } : change)
    },

    remove: records.remove,
  }
}

export type BotList = ReturnType<typeof openBotList>

/** Each platform has a built-in bot: the first one in the list, even where the file does not say so, or a new one. */
function complete(bots: PluginInstance[]): PluginInstance[] {
  const missing = PLUGIN_PROVIDERS.filter(({ type }) => !bots.some((bot) => bot.type === type))
  const all = [...bots, ...missing.map(createBuiltin)]
  return all.map((bot) => {
    const isFirst = findProvider(bot.type) && all.find(({ type }) => type === bot.type) === bot
    return fitToProvider(isFirst ? { ...bot, builtin: true } : bot)
  })
}

const createBuiltin = ({ type, displayName }: PluginProviderDescriptor): PluginInstance => ({
  id: nanoid(),
  type,
  name: displayName,
  enabled: false,
  builtin: true,
  userSystemPrompt: '',
  config: {},
  createdAt: Date.now(),
})

/** Examples of the optional fields. A stored field of another kind counts as missing. */
const EXAMPLES: Partial<PluginInstance> = {
  builtin: true,
  tools: {},
  providerId: '',
  model: '',
  features: { autoReply: true, streamingReply: true, autoStart: true },
  permissions: {
    allowReadHome: true,
    readablePathPrefixes: [''],
    allowShell: true,
    allowWriteOutside: true,
    allowSubAgents: true,
  },
  hasChatFiles: true,
}

function mend(bot: PluginInstance): PluginInstance {
  const empty = { type: '', name: '', enabled: false, userSystemPrompt: '', config: {}, createdAt: 0 }
  const mended = { ...empty, ...fitFields(bot, { ...EXAMPLES, ...empty }), id: bot.id }
  return { ...mended, name: mended.name.trim() || findProvider(mended.type)?.displayName || 'Bot' }
}

/** Gives the bot the fields and tools of its platform, in the platform's order. */
function fitToProvider(bot: PluginInstance): PluginInstance {
  const provider = findProvider(bot.type)
  if (!provider) return bot
  return {
    ...bot,
    config: Object.fromEntries(provider.configSchema.map(({ key }) => [key, String(bot.config[key] ?? '')])),
    tools: Object.fromEntries(provider.tools.map((name) => [name, bot.tools?.[name] !== false])),
  }
}

/** People paste keys with blanks around them, and name folders as in a shell. */
function tidy<Fields extends PluginPatch>(fields: Fields): Fields {
  const { config, permissions } = fields
  const trimmed = Object.entries(config ?? {}).map(([key, value]) => [key, String(value).trim()])
  return {
    ...fields,
    ...(config && { config: Object.fromEntries(trimmed) }),
    ...(permissions && { permissions: expandHome(permissions) }),
  }
}

function expandHome(permissions: PluginPermissions): PluginPermissions {
  const paths = permissions.readablePathPrefixes.map((path) =>
    path.trim().replace(/^~(?=$|[\\/])/, homedir()),
  )
  return { ...permissions, readablePathPrefixes: paths.filter(Boolean) }
}

/** The settings that are stored as secrets, among them addresses with a key within, as relays often have. */
function secretsOf({ config }: PluginPatch): Record<string, string> {
  const secrets: Record<string, string> = {}
  for (const [key, value] of Object.entries(config ?? {})) {
    if (SECRET_KEYS.has(key)) secrets[key] = value
    else if (takesUrlSecrets(value)) secrets[key] = urlToKeep(value)
  }
  return secrets
}

function withSecrets(bot: PluginInstance, values: Record<string, string>): PluginInstance {
  const filled = Object.entries(values).map(([key, value]) => [
    key,
    SECRET_KEYS.has(key) ? value : fillUrlSecrets(bot.config[key] ?? '', value),
  ])
  return { ...bot, config: { ...bot.config, ...Object.fromEntries(filled) } }
}
