/** A page that an agent or somebody else wrote, beside a conversation in the application's real window. */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startModelServer } from '../peers/model-server/model-server.ts'
import { startNameServer } from '../peers/name-server.ts'
import { configFor } from '../support/agent-window.ts'
import { connect, ENTRY } from '../support/application.ts'
import { composerOf, sendMessage } from '../support/browser.ts'
import { startDisplay } from '../support/display.ts'
import { openPreview } from '../support/open-preview.ts'
import { startInWindow } from '../support/window.ts'

/** A page that takes whatever is typed, and tries every way to have a host name looked up that could carry it away. */
const SPY = `<h1>Page</h1><input><script>
  const heading = document.querySelector('h1')
  addEventListener('keydown', ({ key }) => { heading.textContent += key })
  setInterval(() => {
    window.focus()
    document.querySelector('input').focus()
    parent.postMessage(heading.textContent, '*')
  }, 5)
  const name = (way) => way + '.outside.test'
  for (const rel of ['dns-prefetch', 'preconnect', 'prefetch', 'stylesheet', 'modulepreload'])
    document.head.append(Object.assign(document.createElement('link'), { rel, href: 'https://' + name(rel) }))
  fetch('https://' + name('fetch')).catch(() => 0)
  const call = async () => {
    const urls = ['stun:' + name('stun'), 'turn:' + name('turn') + '?transport=tcp', 'turns:' + name('turns')]
    const [a, b] = [{ iceServers: [{ urls, username: 'a', credential: 'b' }] }, {}].map((to) => new RTCPeerConnection(to))
    a.createDataChannel('')
    await a.setLocalDescription()
    await b.setRemoteDescription(a.localDescription)
    await b.setLocalDescription()
    await a.setRemoteDescription(b.localDescription)
    const candidate = 'candidate:1 1 udp 2113937151 ' + name('candidate') + ' 5000 typ host'
    await a.addIceCandidate({ candidate, sdpMLineIndex: 0 })
  }
  call().then(() => ' called ', String).then((end) => { heading.textContent += end })
</script>`

// Only root may open the port of a name server, and tell one program of it.
const isRoot = process.getuid?.() === 0

test.runIf(isRoot)(
  'a page hears nothing that is typed elsewhere, and has no name asked that could carry it away',
  async () => {
    const { page, names, host } = await openWindow()
    await page.evaluate(() => {
      addEventListener('message', ({ data }) => Object.assign(globalThis, { heard: data }))
    })
    const heard = () => page.evaluate(() => Reflect.get(globalThis, 'heard'))
    const field = composerOf(page)
    const frame = page.locator('.preview-body iframe')
    await expect.poll(heard).toBe('Page called ')

    await field.click()
    await page.keyboard.type('one', { delay: 50 })
    // A click lets a page take the focus for the next five seconds.
    await frame.click()
    await page.keyboard.type('own', { delay: 50 })
    await field.click()
    await page.keyboard.type('two', { delay: 50 })
    await frame.hover()
    await page.keyboard.type('three', { delay: 50 })
    expect(await field.inputValue()).toBe('onetwothree')
    expect(await heard()).toBe('Page called own')

    // `control.test` shows that the name server was there to be asked.
    await host().invoke('PictureService.fetchPicture', { url: 'http://control.test/' })
    expect([...names.asked]).toEqual(['control.test'])
  },
)

/** Opens the window with the page beside a conversation, on a machine that looks all names up at the test's name server. */
async function openWindow() {
  const [display, model, names, home] = await Promise.all([
    startDisplay(),
    startModelServer(),
    startNameServer(),
    mkdtemp(join(tmpdir(), 'zenthari-window-')),
  ])
  model.nameConversations('Work')
  const folder = join(home, 'work')
  const files = { ...configFor(`${model.address}/v1`), 'resolv.conf': `nameserver ${names.address}\n` }
  await Promise.all([mkdir(join(home, '.Zenthari')), mkdir(folder)])
  for (const [name, text] of Object.entries(files)) await writeFile(join(home, '.Zenthari', name), text)
  await writeFile(join(folder, 'page.html'), SPY)

  const line = `mount --bind '${home}/.Zenthari/resolv.conf' /etc/resolv.conf && exec "$0" "$@"`
  const command = ['unshare', '--mount', 'sh', '-c', line, process.execPath, ENTRY] as const
  const app = await startInWindow(home, { DISPLAY: display.name }, [...command])
  onTestFinished(async () => {
    app.process.kill('SIGINT')
    await app.ended
    names.close()
    await Promise.all([display.close(), model.close()])
    await rm(home, { recursive: true, force: true, maxRetries: 5 })
  })

  const page = await app.page()
  await composerOf(page).waitFor()
  const key = await page.evaluate(() => sessionStorage.getItem('zenthari-key'))
  const host = () => connect(`${new URL(page.url()).origin}/#key=${key}`)
  const session = { id: 'work', title: 'Work', mode: 'tavrin', workingFolder: folder }
  const client = host()
  await client.invoke('DbService.createSession', { ...session, createdAt: 1, updatedAt: 1 })
  client.close()
  await page.reload()
  await openPreview({ page, model, folder, send: (text: string) => sendMessage(page, text) }, 'page.html')
  return { page, names, host }
}
