/** What becomes of an answer that waits for the network when the page is gone, or the whole application. */
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeEach, expect, test, vi } from 'vitest'
import { startFeishu } from '#tests/peers/bots/feishu.ts'
import { startTelegram } from '#tests/peers/bots/telegram.ts'
import { connect } from '#tests/support/application.ts'
import { openBotPage } from '#tests/support/bot-page.ts'
import { pageSocket } from '#tests/support/page-modules.ts'

// Each test has a page of its own.
beforeEach(() => void vi.resetModules())

test.each(['the page was reloaded', 'the application was killed'])(
  'after %s, an answer reaches its chat once the network is back, and the next page hears of it',
  async (what) => {
    const peers = [await startTelegram(), await startFeishu()] as const
    const [telegram, feishu] = peers
    const page = await openBotPage(...peers)
    const { model, parts, soon, botIds } = page
    let app = page.app
    try {
      const gone = Promise.withResolvers<void>()
      model.setScript([{ text: 'It is' }, { until: gone.promise }, { text: ' on its way.' }])
      for (const peer of peers) peer.say('Where is my order?')
      const texts = () =>
        parts.useChatStore.getState().sessions.map(({ messages }) => messages.at(-1)?.content)
      await soon(() => expect(texts()).toEqual(['It is', 'It is']))
      await Promise.all(peers.map((peer) => peer.goAway()))
      gone.resolve()
      const { sessions } = parts.useChatStore.getState()
      const read = async ({ invoke }: Pick<typeof app, 'invoke'>) => {
        const stored = await Promise.all(sessions.map(({ id }) => invoke('DbService.listMessages', id)))
        return stored.map((rows) => rows.at(-1)?.content)
      }
      const noted = expect.stringMatching(/It is on its way\..*"undelivered"/)
      await soon(async () => expect(await read(parts.ipcClient)).toEqual([noted, noted]))

      const isKilled = what.startsWith('the app')
      if (isKilled) {
        app.process.kill('SIGKILL')
        app = await app.restart()
      } else parts.ipcClient.close()
      const next = isKilled ? app : connect(app.address)
      const taken: (string | undefined)[] = []
      next.on('PluginHost.messageTaken', ({ sessionId, reason }) => taken.push(reason ?? sessionId))
      await Promise.all(peers.map((peer) => peer.comeBack()))
      // Without a protected storage, the keys are gone.
      for (const [index, id] of botIds.entries()) {
        if (!isKilled) continue
        await next.invoke('PluginHost.updatePlugin', { id, patch: { config: peers[index]?.config ?? {} } })
        await next.invoke('PluginHost.startPlugin', id)
      }
      await soon(() => expect(taken.sort()).toEqual(sessions.map(({ id }) => id).sort()))
      expect(telegram.sent.map(({ text }) => text)).toEqual(['It is on its way.'])
      expect(feishu.sent.at(-1)?.text).toBe('It is on its way.')
      next.close()
    } finally {
      await app.close()
      await page.close()
    }
  },
)

test.each(['the connection to the host was lost', 'the page was reloaded'])(
  'after %s, what a job brings to a chat comes once',
  async (what) => {
    const telegram = await startTelegram()
    const page = await openBotPage(telegram)
    const { app, model, parts, soon, botIds } = page
    try {
      await telegram.goAway()
      model.setScript([{ text: 'Two orders.' }])
      const chat = { pluginId: botIds[0] ?? '', pluginChatId: '42', madeBy: 'owner' as const }
      const job = { name: 'Orders', prompt: 'Count them', schedule: { kind: 'every' as const, every: 864e5 } }
      const added = await parts.ipcClient.invoke('CronScheduler.addJob', { ...job, ...chat })
      const jobId = added.error === undefined ? added.jobId : ''
      await parts.ipcClient.invoke('CronScheduler.runJobNow', { jobId })
      const runs = () => parts.ipcClient.invoke('CronScheduler.listRuns', { jobId })
      await soon(async () => expect(await runs()).toMatchObject([{ status: 'success' }]))

      if (what.startsWith('the page')) {
        parts.ipcClient.close()
        vi.resetModules()
        const { beginPage } = await import('#tests/support/page-modules.ts')
        const { carryOutJobs } = await import('../jobs/carry-out-jobs.ts')
        await beginPage()
        carryOutJobs()
      } else {
        const lost = pageSocket
        lost?.close()
        // Until the host knows of the lost connection, it goes on with what the page has already given up.
        await soon(() => expect(pageSocket).not.toBe(lost))
        await soon(async () => expect(await runs()).toHaveLength(1))
      }
      const { useCronStore } = await import('../../stores/job-store.ts')
      await soon(() => expect(useCronStore.getState().jobs).toMatchObject([{ id: jobId }]))
      await telegram.comeBack()
      await soon(() => expect(telegram.sent).toMatchObject([{ text: '⏰ Orders\n\nTwo orders.' }]))
      await sleep(500)
      expect(telegram.sent).toHaveLength(1)
      const { useNotifyStore } = await import('../../stores/notify-store.ts')
      expect(useNotifyStore.getState().items).toEqual([])
    } finally {
      await app.close()
      await page.close()
    }
  },
)
