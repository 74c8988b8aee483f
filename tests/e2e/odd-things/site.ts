/** Starts the host, surrounded by servers, chats and files from which odd data reaches it. */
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

/** What an act works with: the site, random choices, and a way to ask the host. */
export interface Means extends Site, Chance {
  /** Sends a request to the host as the page does, and cancels it after some seconds. */
  ask: ChannelClient['invoke']
}

/** What the test does to the host, by name. Each of these acts gives something odd to one part of the host. */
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
    // Only a copy of the application takes its updates from another server.
    copyApplication(),
    ...platforms,
  ])
  await copy.setFeed(feed.address)
  const connection = { id: LIAR, name: 'Liar', authType: 'password', ...liar.connection }
  const { app, bots } = await startBots(peers, {
    entry: join(copy.folder, 'src/main/start.mjs'),
    env: {
      ...Object.fromEntries(ENGINES.map((name) => [`${name}_SEARCH_URL`, web.address])),
      // Discord is the only platform that is odd itself. With the others, only what is said in their chats is.
      DISCORD_API_URL: web.address,
      DISCORD_GATEWAY_URL: web.address.replace('http', 'ws'),
    },
    files: {
      'settings.json': JSON.stringify(Object.fromEntries(MARKETS.map((name) => [name, web.address]))),
      'ssh.json': JSON.stringify({ ssh: { groups: [], connections: [connection] } }),
    },
  })
  // Confirms each task from a bot at once, as a window does.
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
