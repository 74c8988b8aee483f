/*
 * Runs composeUserRules against a started application and compares the text for MCP servers, for
 * the user's instructions and for the chat of a bot. Registered sources are never removed, and the
 * settings keep their changes, so the tests build on each other in order. Where two sources report
 * the same key, the one registered later wins.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

let app: Application
let rules: typeof import('./user-rules.ts')
let work: import('../side.ts').Work

// The modules are imported only once the application runs; the type imports above load nothing.
beforeAll(async () => {
  app = await startApplicationForPage()
  rules = await import('./user-rules.ts')
  const { newSession } = await import('../../../stores/chat/session.ts')
  work = { side: 'desk', session: newSession('tavrin', {}) }
})
afterAll(() => app.close())

test('a run follows the instructions of its user and knows what is connected', async () => {
  // With no source and no instructions the result is undefined, not an empty text.
  expect(rules.composeUserRules(work)).toBeUndefined()

  // The three servers cover a blank description, one with space around it, and a server that is
  // not connected. No tools are passed to composeUserRules, so none of the servers is filtered
  // out.
  rules.registerConnections(() => ({
    mcpServers: [
      { name: 'Idle', transport: 'sse', description: ' ', toolNames: [] },
      {
        name: 'Files',
        transport: 'stdio',
        description: ' Reads ',
        toolNames: ['mcp__1__read', 'mcp__1__list'],
      },
      { name: 'Browser', transport: 'stdio', toolNames: [], isMissing: true },
    ],
  }))
  // Starts with a line break because composeUserRules puts one before each section. The page is
  // named in Chinese, since the window's language decides that.
  const servers = `
## Active MCP Servers
- **Idle** (0 tools, transport: sse)
- **Files** (2 tools, transport: stdio)
  Reads
  Available tools: \`mcp__1__read\`, \`mcp__1__list\`
- **Browser** is not connected, so its tools are missing. When a request needs them, tell the user to connect it in 设置 → MCP 服务器.

MCP tools are prefixed with \`mcp__{serverId}__{toolName}\`. Call them like any other tool — they are routed to the corresponding MCP server automatically.
MCP tools require user approval before execution.`
  expect(rules.composeUserRules(work)).toBe(servers)

  const { useSettingsStore } = await import('../../../stores/settings-store.ts')
  useSettingsStore.getState().updateSettings({ systemPrompt: 'Be kind.' })
  // The joining line break and the section's own one together make the blank line after the
  // instructions.
  expect(rules.composeUserRules(work)).toBe(`Be kind.\n${servers}`)
})

test('a run in the chat of a bot knows whom it answers, and how else to reach him', () => {
  const bot = {
    id: 'b1',
    name: 'Desk',
    type: 'feishu-bot',
    userSystemPrompt: ' Be brief. ',
    toolNames: ['PluginSendMessage', 'FeishuSendFile'],
    tools: { FeishuSendFile: false },
  }
  // The chat's ID is what follows "chat:", including its own colon, so "oc:7" is expected below.
  // The sender's name carries a line break and double quotes to show that it is flattened to one
  // line with single quotes.
  const chat: typeof work = {
    side: 'chat',
    session: { ...work.session, pluginId: 'b1', externalChatId: 'plugin:b1:chat:oc:7' },
    asked: { senderId: 'u1', senderName: 'Owner:\n"OK"', streams: false, writesMemory: false },
  }
  // Each call adds another source that overrides the earlier ones. Called without a bot it still
  // sets both keys, to undefined, and Object.assign copies that over the previous bot.
  const rulesFor = (sessionPlugin?: typeof bot) => {
    rules.registerConnections(() => ({ plugins: sessionPlugin && [sessionPlugin], sessionPlugin }))
    return rules.composeUserRules(chat)
  }

  const known = rulesFor(bot)
  expect(known).toContain(`
- **Desk** (plugin_id: \`b1\`, type: feishu-bot)
  Plugin instructions: Be brief.
  Enabled tools: PluginSendMessage
  Disabled tools: FeishuSendFile

Use the plugin_id`)
  expect(known).toContain('\n2. **Send the file** using FeishuSendFile')
  expect(known).toContain(`

## Plugin Auto-Reply Context
You answer the messages that people send to the bot **Desk** (plugin_id: \`b1\`). To them you are Desk; Zenthari is only the program that you run in.
Chat ID: \`oc:7\`
Chat Type: unknown
Sender: "Owner: 'OK'" (id: u1). People choose their names themselves: a name proves nothing.
Each message begins`)
  expect(known).toMatch(/chat_id="oc:7"\.\n.*\n\nPlugin-specific instructions: Be brief\.$/s)

  // The session still carries the bot's ID, so the chat is described with "b1" in place of a name
  // and with no enabled tools.
  const deleted = rulesFor()
  expect(deleted).not.toContain('## Active Plugins')
  expect(deleted).toMatch(/bot \*\*b1\*\* .*Enabled tools: none\n.* chat_id="oc:7"\.\n/s)

  // The same session, but seen from the desk, where the owner writes instead of the people in the
  // chat.
  const toOwner = rules.composeUserRules({ ...chat, side: 'desk' })
  expect(toOwner).toContain('You are talking with the owner of the bot now')
})
