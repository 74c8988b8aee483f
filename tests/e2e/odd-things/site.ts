/** The host with everything around it from which something comes in, none of which behaves. */
import { join } from 'node:path'
import type { ChannelClient } from '#shared/channel/client.ts'
import { startDingTalk } from '../../peers/bots/dingtalk.ts'
import { startFeishu } from '../../peers/bots/feishu.ts'
import type { ChatPlatform } from '../../peers/bots/platform-server.ts'
import { startTelegram } from '../../peers/bots/telegram.ts'
import { startWeCom } from '../../peers/bots/wecom.ts'
import { startWhatsApp } from '../../peers/bots/whatsapp.ts'
import { type OddWebServer, startOddWebServer } from '../../peers/odd-web-server.ts'
import { startLyingSshServer } from '../../peers/ssh-server/lying-ssh-server.ts'
import { startUpdateFeed } from '../../peers/update-feed.ts'
import type { Application } from '../../support/application.ts'
import { type RunningBot, startBots } from '../../support/bots.ts'
import type { Chance } from '../../support/chance.ts'
import { copyApplication } from '../../support/copied-application.ts'
import { makeOddFolder, type OddFolder } from '../../support/odd-folder.ts'

type UpdateFeed = Awaited<ReturnType<typeof startUpdateFeed>>

export interface Site {
  app: Application
  folder: OddFolder
  web: OddWebServer
  feed: UpdateFeed
  bots: RunningBot<ChatPlatform>[]
  close(): Promise<void>
}

/** What an act has to do with. */
export interface Means extends Site, Chance {
  /** As the page asks the host. After some seconds it cancels the request. */
  ask: ChannelClient['invoke']
}

/** Each gives something odd to one place. */
export type Acts = Record<string, () => unknown>

/** The saved connection to a server that lies. */
export const LIAR = 'liar'

const ENGINES = ['TAVILY', 'SEARXNG', 'EXA', 'BOCHA', 'ZHIPU']
const MARKETS = ['skillsServerUrl', 'skillsMarketUrl', 'codeHostApiUrl', 'codeHostFilesUrl']

export async function openSite(): Promise<Site> {
  const platforms: Promise<ChatPlatform>[] = [
    startDingTalk(),
    startFeishu(),
    startTelegram(),
    startWeCom(),
    startWhatsApp(),
  ]
  const [web, feed, liar, folder, copy, ...peers] = await Promise.all([
    startOddWebServer(),
    startUpdateFeed(),
    startLyingSshServer(),
    makeOddFolder(),
    // Only a copy takes its updates from another server.
    copyApplication(),
    ...platforms,
  ])
  await copy.setFeed(feed.address)
  const connection = { id: LIAR, name: 'Liar', authType: 'password', ...liar.connection }
  const { app, bots } = await startBots(peers, {
    entry: join(copy.folder, 'src/main/start.mjs'),
    env: {
      ...Object.fromEntries(ENGINES.map((name) => [`${name}_SEARCH_URL`, web.address])),
      // The only platform that is odd itself, and not only what is said in its chats.
      DISCORD_API_URL: web.address,
      DISCORD_GATEWAY_URL: web.address.replace('http', 'ws'),
    },
    files: {
      'settings.json': JSON.stringify(Object.fromEntries(MARKETS.map((name) => [name, web.address]))),
      'ssh.json': JSON.stringify({ ssh: { groups: [], connections: [connection] } }),
    },
  })
  // A window takes each question at once.
  app.on('PluginHost.autoReplyTask', ({ taskId }) => app.send('PluginHost.tasksDone', { taskIds: [taskId] }))
  return {
    app,
    folder,
    web,
    feed,
    bots,
    async close() {
      await app.close()
      liar.close()
      await copy.remove()
      await Promise.all([web, feed, folder, ...peers].map((one) => one.close()))
    },
  }
}
