/** What becomes of an answer that waits for the network when nobody is left to send it. */
import { beforeEach, expect, test, vi } from 'vitest'
import { startFeishu } from '#tests/peers/bots/feishu.ts'
import { startTelegram } from '#tests/peers/bots/telegram.ts'
import { connect } from '#tests/support/application.ts'
import { openBotPage } from '#tests/support/bot-page.ts'

// Each has a page of its own.
beforeEach(() => void vi.resetModules())

test.each(['the page was reloaded', 'the application was killed'])(
  'after %s, the conversation says that its answer has not reached the chat',
  async (what) => {
    const peers = [await startTelegram(), await startFeishu()] as const
    const [telegram, feishu] = peers
    const page = await openBotPage(...peers)
    const { model, parts, soon } = page
    let app = page.app
    try {
      const gone = Promise.withResolvers<void>()
      model.setScript([{ text: 'It is' }, { until: gone.promise }, { text: ' on its way.' }])
      for (const peer of peers) peer.say('Where is my order?')
      await soon(() => expect(feishu.sent).toMatchObject([{ text: 'It is' }]))
      await Promise.all(peers.map((peer) => peer.goAway()))
      gone.resolve()
      const { sessions } = parts.useChatStore.getState()
      const read = async ({ invoke }: Pick<typeof app, 'invoke'>) => {
        const stored = await Promise.all(sessions.map(({ id }) => invoke('DbService.listMessages', id)))
        return stored.map((rows) => rows.at(-1)?.content)
      }
      const noted = expect.stringMatching(/It is on its way\..*has not reached the chat/)
      await soon(async () => expect(await read(parts.ipcClient)).toEqual([noted, noted]))

      if (what.startsWith('the app')) {
        // What is read may still be on its way to the disk; whoever asks once more comes after that.
        await read(parts.ipcClient)
        app.process.kill('SIGKILL')
        app = await app.restart()
        expect(await read(app)).toEqual([noted, noted])
        return
      }
      parts.ipcClient.close()
      await Promise.all(peers.map((peer) => peer.comeBack()))
      // What nobody delivers any more does not come after all, and nobody waits for its end in vain.
      await soon(() => expect(feishu.sent).toMatchObject([{ text: expect.stringContaining('Interrupted.') }]))
      expect(telegram.sent).toEqual([])
      const next = connect(app.address)
      expect(await read(next)).toEqual([noted, noted])
      next.close()
    } finally {
      await app.close()
      await page.close()
    }
  },
)
