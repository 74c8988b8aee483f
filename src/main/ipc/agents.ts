import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { errorMessage } from '#shared/error-message.ts'
import type { AgentInfo } from '#shared/services/agents.ts'
import type { Host } from '../host.ts'
import { readUtf8 } from '../read-bytes.ts'
import { installBundledFiles, listMarkdownFiles, userFolder } from './markdown-library.ts'

export async function registerAgentsHandlers({ channel }: Host): Promise<void> {
  await installBundledFiles('agents', '[Agents]')

  channel.serve('AgentCatalog', {
    async listAgents() {
      try {
        return await readAgents()
      } catch (error) {
        console.error('[Agents] The agents could not be listed:', error)
        return []
      }
    },

    async loadAgent({ name }) {
      if (!existsSync(userFolder('agents'))) return { error: 'Agents directory not found' }
      try {
        const agent = (await readAgents()).find((agent) => agent.name === name)
        return agent ?? { error: `Agent "${name}" not found` }
      } catch (error) {
        return { error: errorMessage(error) }
      }
    },
  })
}

async function readAgents(): Promise<AgentInfo[]> {
  const folder = userFolder('agents')
  const agents: AgentInfo[] = []
  for (const file of await listMarkdownFiles(folder)) {
    try {
      const agent = parseAgentFile(await readUtf8(join(folder, file)))
      if (agent) agents.push(agent)
      else console.warn(`[Agents] Skipping ${file}: missing name or description`)
    } catch (error) {
      console.warn(`[Agents] Skipping ${file}:`, error)
    }
  }
  return agents
}

/**
 * An agent's file has lines of `key: value` between two lines of dashes, then the system prompt. People write it by hand, so
 * this is simpler than YAML and takes a colon or a quote in a description as it comes.
 */
function parseAgentFile(text: string): AgentInfo | undefined {
  const [, head = '', body = ''] = text.match(/^\uFEFF?---[^\S\n]*\n([\s\S]*?)\n---([\s\S]*)$/) ?? []
  const read = (key: string) =>
    head
      .match(new RegExp(`^${key}:(.+)`, 'm'))?.[1]
      ?.trim()
      .replace(/^["']/, '')
      .replace(/["']$/, '') || undefined
  const readNumber = (key: string) => {
    const value = Number(read(key) ?? Number.NaN)
    return Number.isFinite(value) ? value : undefined
  }

  const name = read('name')
  const description = read('description')
  if (!name || !description) return undefined
  const tools = (read('allowedTools') ?? 'Read, Glob, Grep, LS').split(',').map((tool) => tool.trim())
  return {
    name,
    description,
    icon: read('icon'),
    allowedTools: tools.filter(Boolean),
    maxIterations: readNumber('maxIterations') ?? 0,
    model: read('model'),
    temperature: readNumber('temperature'),
    systemPrompt: body.trimStart() || `You are ${name}, a specialized agent.`,
  }
}
