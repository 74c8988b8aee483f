/**
 * Gives the host odd data over HTTP and sockets: from models, pictures, searches, markets, updates, MCP servers, chats, and
 * strangers who connect to it.
 */
import { connect } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import { setupName } from '#shared/update-server.ts'
import { answerOddly, pour, WEB_WAYS } from '../../peers/odd-web-server.ts'
import type { Acts, Means } from './site.ts'

const MB = 1024 * 1024
const HEARD_MS = 1500
const VERSION = '9.9.9'

/** Frames that a platform may send in place of a message. */
const FRAMES = [
  '',
  'null',
  '[]',
  '{"message":7}',
  '['.repeat(MB),
  `{"a":${'['.repeat(MB)}${']'.repeat(MB)}}`,
  'x'.repeat(15 * MB),
  'x'.repeat(30 * MB),
]

export const actsOnWeb = ({ app, web, feed, bots, ask, pick }: Means): Acts => {
  const request = () => ({ url: web.at(pick(WEB_WAYS)), method: 'POST', headers: {}, body: '{}' })
  const search = { query: 'x', apiKey: 'key', maxResults: 5 }
  const repository = { owner: 'ann', repo: 'thing', github: 'https://github.com/ann/thing' }
  const market = { offset: 0, limit: 20, query: 'x', apiKey: 'key' }
  let count = 0
  /** Points the settings under `keys` at a server that is odd in one random way. */
  const leadTo = async (...keys: string[]) => {
    const value = web.at(pick(WEB_WAYS))
    for (const key of keys) await ask('SettingsFile.set', { key, value })
  }
  const tryMcpServer = async (url: string) => {
    const id = `web-${++count}`
    const transport = pick(['streamable-http', 'sse'] as const)
    await ask('McpService.addServer', { id, name: id, enabled: true, transport, url, createdAt: 1 })
    return ask('McpService.connectServer', id).finally(() => app.invoke('McpService.removeServer', id))
  }

  return {
    'ask a model': () => ask('ApiProxy.request', request()),
    async 'follow the answer of a model'() {
      const requestId = `stream-${++count}`
      app.send('ApiProxy.startStream', { requestId, ...request() })
      await sleep(HEARD_MS)
      app.send('ApiProxy.abortStream', { requestId })
    },
    'fetch a picture': () => ask('PictureService.fetchPicture', { url: web.at(pick(WEB_WAYS)) }),
    'search the web': () =>
      ask('WebSearchService.search', {
        ...search,
        provider: pick(['tavily', 'searxng', 'exa', 'bocha', 'zhipu']),
      }),
    async 'list a market'() {
      await leadTo('skillsServerUrl', 'skillsMarketUrl')
      return ask('SkillsService.listMarketSkills', {
        ...market,
        ...pick([{}, { provider: 'skillsmp' as const }]),
      })
    },
    async 'fetch a skill'() {
      await leadTo('skillsServerUrl')
      return ask('SkillsService.downloadRemoteSkill', { name: 'thing' })
    },
    async 'fetch a skill of a repository'() {
      await leadTo('codeHostApiUrl', 'codeHostFilesUrl')
      return ask('SkillsService.downloadRemoteSkill', { name: 'thing', provider: 'skillsmp', ...repository })
    },
    async 'fetch an update'() {
      feed.publish(VERSION, 'set-up')
      const file = pick(['latest.yml', setupName(VERSION)])
      const way = pick(WEB_WAYS)
      feed.files.set(`/${file}`, (response) => answerOddly(way, response))
      return ask('Updater.downloadUpdate')
    },
    'connect an MCP server': () => tryMcpServer(web.at(pick(WEB_WAYS))),
    'ask an MCP server for its tools': () => tryMcpServer(web.mcpAt(pick(WEB_WAYS))),
    async 'start a bot'() {
      const known = await ask('PluginHost.listPlugins')
      const id = known.find(({ type }) => type === 'discord-bot')?.id ?? ''
      await ask('PluginHost.updatePlugin', { id, patch: { enabled: true, config: { botToken: 'token' } } })
      return ask('PluginHost.startPlugin', id).finally(() => app.invoke('PluginHost.stopPlugin', id))
    },
    async 'hear a chat'() {
      const { peer } = pick(bots)
      if (pick([true, false])) for (let n = 0; n < 500; n++) peer.say('x'.repeat(1000))
      else peer.say('x'.repeat(MB), { picture: true })
      await sleep(HEARD_MS)
    },
    async 'hear what is no message of a chat'() {
      pick(bots).peer.sendBroken(pick(FRAMES))
      await sleep(HEARD_MS)
    },
    async 'hear somebody at the door'() {
      const requestId = `sign-in-${++count}`
      const door = await ask('OAuthCallbackServer.start', { requestId })
      const ports = [new URL(app.address).port, ...(door.error === undefined ? [door.port] : [])]
      const head = pick([
        'GET /',
        `GET / HTTP/1.1\r\nHost: a\r\n`,
        'POST / HTTP/1.1\r\nContent-Length: 1000000000\r\n\r\n',
      ])
      const visitors = ports.map((port) => connect(Number(port), '127.0.0.1'))
      for (const visitor of visitors) pour(visitor, 'x', { before: head })
      await sleep(HEARD_MS)
      for (const visitor of visitors) visitor.destroy()
      await ask('OAuthCallbackServer.stop', { requestId })
    },
  }
}
