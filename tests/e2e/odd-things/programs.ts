/** Gives the host odd output of programs on this machine. */
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import type { Acts, Means } from './site.ts'

const PRINTED_MS = 1500
const MCP_SERVER = fileURLToPath(new URL('../../peers/mcp-server/stdio.ts', import.meta.url))

export const actsOnPrograms = ({ folder, ask, pick }: Means): Acts => {
  const command = () =>
    pick([
      'yes',
      'yes >&2',
      'cat /dev/zero',
      'cat /dev/urandom',
      `cat '${join(folder.path, 'pipe.txt')}'`,
      `cat '${join(folder.path, 'line.txt')}'`,
    ])
  let count = 0
  const tryMcpServer = async (program: { command: string; args: string[]; env?: Record<string, string> }) => {
    const id = `program-${++count}`
    const server = { id, name: id, enabled: true, transport: 'stdio' as const, createdAt: 1, ...program }
    await ask('McpService.addServer', server)
    try {
      await ask('McpService.connectServer', id)
      return await ask('McpService.callTool', {
        serverId: id,
        toolName: pick(['picture', 'hang', 'crash']),
        args: {},
      })
    } finally {
      await ask('McpService.removeServer', id)
    }
  }

  return {
    'run a command': () =>
      ask('ShellService.execCommand', { command: command(), execId: `near-${++count}`, timeout: PRINTED_MS }),
    async 'leave a command to itself'() {
      const { id } = await ask('ProcessManager.spawnProcess', { command: command(), cwd: folder.path })
      await sleep(PRINTED_MS)
      await ask('ProcessManager.killProcess', { id })
    },
    'start an MCP server that is none': () =>
      tryMcpServer(
        pick([
          { command: 'yes', args: [] },
          { command: 'yes', args: ['{}'] },
          { command: 'cat', args: ['/dev/zero'] },
          { command: 'false', args: [] },
        ]),
      ),
    'start an MCP server with endless tools': () =>
      tryMcpServer({ command: process.execPath, args: [MCP_SERVER], env: { ENDLESS: '1' } }),
  }
}
