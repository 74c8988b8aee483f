/*
 * Drives terminals through the whole application against real SSH servers. `app.on` listeners
 * collect statuses and output, while `draw` plays the view: it adds each piece to `printed`, moves
 * `position` on and confirms what it has drawn, so that more may come. The first three tests use
 * one session, `one`, and have to run in their order: it is opened, flooded, then lost, connected
 * again and ended. The last two bring servers and sessions of their own.
 */
import { existsSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, onTestFinished, test as testAnywhere } from 'vitest'
import type { SshSessionInfo, TerminalOutput } from '#shared/services/ssh.ts'
import { startScriptedSshServer } from '#tests/peers/ssh-server/scripted-ssh-server.ts'
import { type SshServer, startSshServer } from '#tests/peers/ssh-server/ssh-server.ts'
import { type Application, startApplication } from '#tests/support/application.ts'

/** The SSH servers of these tests run on this machine, and need Linux or macOS. */
const test = testAnywhere.runIf(process.platform !== 'win32')

let server: SshServer
let app: Application
/** What the terminal has printed, and how much in all. */
let printed: Buffer
let position: number
/** Output that arrives before `watchTerminal` has answered. */
let early: TerminalOutput[] | undefined
/**
 * While false, `draw` confirms nothing, like a view that cannot keep up.
 */
let isDrawing = true
/**
 * Of all sessions together, in the order of arrival; a test that compares the list sets it anew.
 */
let statuses: SshSessionInfo['status'][] = []

// The server takes `LANG` from a client because of `AcceptEnv`, and the application has a value to
// send.
beforeAll(async () => {
  ;[server, app] = await Promise.all([
    startSshServer(['AcceptEnv LANG']),
    startApplication({ env: { LANG: 'C.UTF-8' } }),
  ])
  app.on('SshService.sessionStatus', ({ status }) => statuses.push(status))
  app.on('SshService.terminalOutput', (output) => (early ? early.push(output) : draw(output)))
  // `begun` is made without a path, so where it lies tells whether the folder was entered before
  // the command ran. The space and the apostrophe put the quoting of the folder to the test.
  const fields = { startupCommand: 'PS1="> "; stty -echo; touch begun', defaultDirectory: "~/it's here" }
  await app.invoke('SshService.createConnection', {
    id: 'box',
    name: 'Box',
    ...server.connection,
    ...fields,
  })
})
afterAll(() => Promise.all([server.close(), app.close()]))

/**
 * With the same session id each time, a later call connects the terminal that is there instead of
 * making another.
 */
const connect = () => app.invoke('SshService.connect', { connectionId: 'box', sessionId: 'one' })
const type = (data: string) => app.send('SshService.sendInput', { sessionId: 'one', data })
const draw = ({ data, end }: TerminalOutput) => {
  // Neither a gap nor a repetition: at position 100, a piece of 20 bytes has to end at 120.
  expect(end).toBe(position + data.length)
  position = end
  printed = Buffer.concat([printed, data])
  if (isDrawing) app.send('SshService.confirmOutput', { sessionId: 'one', end })
}
/**
 * `early` is set before the request, since output may overtake the answer and cannot be placed
 * until `position` is known.
 */
const watch = async () => {
  early = []
  const answer = await app.invoke('SshService.watchTerminal', { sessionId: 'one' })
  if (answer.error !== undefined) throw new Error(answer.error)
  printed = Buffer.from(answer.data)
  position = answer.end
  app.send('SshService.confirmOutput', { sessionId: 'one', end: answer.end })
  // The answer may already hold some of these pieces. With an answer that ends at 500, a piece
  // ending at 480 is dropped and one of 20 bytes ending at 520 is drawn.
  early.filter(({ end }) => end > position).forEach(draw)
  early = undefined
}
const text = () => printed.toString()

test('a terminal begins where the user wants it, and its tab may be closed and opened again', async () => {
  await mkdir(join(server.home, "it's here"))
  expect(await connect()).toEqual({ success: true })
  expect(statuses).toEqual(['connecting', 'connected'])
  await watch()
  type('pwd; echo $TERM $LANG\n')
  await expect.poll(text).toContain(`${server.home}/it's here\r\nxterm-256color C.UTF-8`)
  expect(existsSync(join(server.home, "it's here", 'begun'))).toBe(true)

  // The shell goes on without a view: about 370 kB are printed meanwhile, and have to be there
  // when the tab opens again.
  app.send('SshService.unwatchTerminal', { sessionId: 'one' })
  type('for i in $(seq 1 20000); do echo line $i 中文; done; touch done\n')
  // The file shows that the loop is over without anybody watching the output.
  await expect.poll(() => existsSync(join(server.home, "it's here", 'done'))).toBe(true)
  await watch()
  // The quotes split the word, so that the typed line itself, were it echoed, would not match.
  type('echo "the en"d\n')
  await expect.poll(text).toContain('the end')
  const lines = text().match(/line \d+ 中文\r\n/g) ?? []
  expect(lines).toEqual(Array.from({ length: 20_000 }, (_, index) => `line ${index + 1} 中文\r\n`))
})

test('one that prints more than is drawn waits, and stops at once', async () => {
  isDrawing = false
  type('yes\n')
  await expect.poll(() => printed.length).toBeGreaterThan(1024 * 1024)
  let length = 0
  const hasGrown = () => {
    const before = length
    length = printed.length
    return length > before
  }
  // Two looks 300 ms apart that find the same length end the wait. The first one compares with 0,
  // and so reports growth.
  await expect.poll(hasGrown, { interval: 300 }).toBe(false)
  await sleep(300)
  expect(printed.length).toBe(length)
  isDrawing = true
  // Confirms everything that was held back in one go, as `end` counts from the beginning of the
  // output.
  app.send('SshService.confirmOutput', { sessionId: 'one', end: position })
  type('\x03')
  type('echo "stoppe"d\n')
  await expect.poll(text).toContain('stopped')
  // Only what was in the buffers of both sides may still arrive.
  expect(printed.length - length).toBeLessThan(8 * 1024 * 1024)
})

test('a lost line is told, and connected again the terminal goes on below; `exit` ends it', async () => {
  statuses = []
  type('echo before\n')
  await expect.poll(text).toContain('before')
  await server.restart()
  // Although a key was pressed shortly before, this is no leaving: that takes an exit status from
  // the shell.
  await expect.poll(() => statuses).toEqual(['error'])
  const [lost] = await app.invoke('SshService.listSessions')
  expect(lost).toMatchObject({ status: 'error', code: 'CONNECTION_LOST' })

  // A terminal cannot be connected to another machine: what is typed in it belongs to the first one.
  const lead = (port: number) => app.invoke('SshService.updateConnection', { id: 'box', port })
  await lead(9)
  // The terminal keeps the address of its first shell, and `open` has it compared before a line is
  // opened.
  expect(await connect()).toMatchObject({ code: 'LEADS_ELSEWHERE' })
  await lead(server.port)
  // The refused attempt has added statuses of its own. The list starts again from the state that
  // the terminal is in.
  statuses = ['error']

  // There is no shell to tell, so the terminal keeps the size and asks for the next shell with it.
  // `stty size` prints the rows first: 33 91.
  app.send('SshService.resizeTerminal', { sessionId: 'one', cols: 91, rows: 33 })
  const connecting = connect()
  // The shell is still on its way. It gets what is typed meanwhile once it has started, after `startupCommand`.
  type('echo "afte"r; stty size\n')
  expect(await connecting).toEqual({ success: true })
  await expect.poll(text).toMatch(/before[\s\S]*after\r\n33 91/)
  // Asks for the output that the application has kept, instead of relying on what this test has
  // gathered.
  await watch()
  expect(text()).toMatch(/before[\s\S]*after/)

  // `TMOUT` ends the shell when nobody types for so many seconds.
  type('TMOUT=6\n')
  // Six idle seconds are more than the five of `LEAVING_MS`, so this end counts as a failure and
  // the session stays.
  await expect.poll(() => statuses).toEqual(['error', 'connecting', 'connected', 'error'])
  expect(await connect()).toEqual({ success: true })
  // The shell is replaced by a program that ends at once, well within five seconds of the typing.
  // That is leaving, and removes the session.
  type('exec true\n')
  await expect.poll(() => statuses.at(-1)).toBe('disconnected')
  expect(await app.invoke('SshService.listSessions')).toEqual([])
})

test('a device that takes one channel and no wishes has a terminal', async () => {
  const device = await startScriptedSshServer()
  onTestFinished(device.close)
  const connection = { host: '127.0.0.1', port: device.port, username: 'admin', password: 'right' }
  await app.invoke('SshService.createConnection', { id: 'device', name: 'Device', ...connection })
  const session = { connectionId: 'device', sessionId: 'three' }
  // `LANG` is sent without wanting an answer, so a refusal does not cost the one channel.
  expect(await app.invoke('SshService.connect', session)).toEqual({ success: true })
  // The next test expects its own session to be the only one in the list.
  app.send('SshService.disconnect', session)
})

test('what a server says that gives no terminal can be read', async () => {
  const closed = await startSshServer(['ForceCommand echo "only fi"les; exit 1'])
  onTestFinished(closed.close)
  const session = { connectionId: 'closed', sessionId: 'two' }
  await app.invoke('SshService.createConnection', { id: 'closed', name: 'Closed', ...closed.connection })
  expect(await app.invoke('SshService.connect', session)).toEqual({ success: true })
  // Nothing was typed, so the time since the last key is infinite and even a prompt exit is no
  // leaving.
  await expect
    .poll(() => app.invoke('SshService.listSessions'))
    .toEqual([expect.objectContaining({ ...session, status: 'error' })])
  const answer = await app.invoke('SshService.watchTerminal', session)
  expect(answer.error === undefined && Buffer.from(answer.data).toString()).toContain('only files')
  const command = await app.invoke('SshService.execCommand', { connectionId: 'closed', command: 'pwd' })
  expect(command.error).toContain('only files')
})
