/*
 * Drives the SSH service from outside, through `app.invoke`, against servers that run on this
 * machine. Most tests start a scripted server, save a connection to its port and compare two
 * things: the answer of the service, and what the server has noted in `attempts`, which shows what
 * was really sent. One application serves most of the tests, so what one test saves is still there
 * for the next, and their order matters in places. The tests that need another environment or home
 * folder start an application of their own.
 */
import { execFileSync, spawn } from 'node:child_process'
import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test as testAnywhere } from 'vitest'
import type { ChangedHostKey, SshConnectionChange } from '#shared/services/ssh.ts'
import { startScriptedSshServer } from '#tests/peers/ssh-server/scripted-ssh-server.ts'
import { startSshServer } from '#tests/peers/ssh-server/ssh-server.ts'
import { type Application, startApplication } from '#tests/support/application.ts'
import { endProcess } from '#tests/support/end-process.ts'
import { startKeyring } from '#tests/support/keyring.ts'

/** The SSH servers of these tests run on this machine, and need Linux or macOS. */
const test = testAnywhere.runIf(process.platform !== 'win32')

let app: Application
beforeAll(async () => {
  app = await startApplication()
})
afterAll(() => app.close())

/**
 * `more` is spread last, so it can replace a default, as the jump host does with its user name.
 * The answer is not checked here: a connection that could not be saved shows only in the steps
 * after it.
 */
const save = (id: string, port: number, more: SshConnectionChange = {}) => {
  const fields = { id, name: id, host: '127.0.0.1', port, username: 'maria', ...more }
  return app.invoke('SshService.createConnection', fields)
}
const testIt = (id: string) => app.invoke('SshService.testConnection', { id })
/**
 * Works only inside a running test, since `onTestFinished` ties the server to that test. It is
 * closed even when an expectation fails.
 */
const startServer = async (script?: Parameters<typeof startScriptedSshServer>[0]) => {
  const server = await startScriptedSshServer(script)
  onTestFinished(server.close)
  return server
}

// The refused password appears once in `attempts` for each try, although two methods could carry
// it: after the first real method, the sign-in picks no other.
test('a password is given once, in the form that the server asks for', async () => {
  for (const asks of ['password', 'keyboard-interactive'] as const) {
    const server = await startServer({ asks })
    await save(asks, server.port, { password: 'wrong' })
    expect(await testIt(asks)).toMatchObject({ code: 'SIGN_IN_REFUSED' })
    await app.invoke('SshService.updateConnection', { id: asks, password: 'right' })
    expect(await testIt(asks)).toEqual({ success: true })
    expect(server.attempts).toEqual([`${asks} wrong`, `${asks} right`])
  }
})

// The password itself is right here, so the code must be SIGN_IN_OTHER and not SIGN_IN_REFUSED.
// The single attempt shows that the password was not sent again when the server wanted more.
test('whoever would need a one-time code is told so, and the password is not given in its place', async () => {
  for (const asks of ['password', 'keyboard-interactive'] as const) {
    const server = await startServer({ asks, wantsCode: true })
    await save(asks, server.port, { password: 'right' })
    expect(await testIt(asks)).toMatchObject({
      error: expect.stringMatching(/ code/),
      code: 'SIGN_IN_OTHER',
    })
    expect(server.attempts).toEqual([`${asks} right`])
  }
})

// Each row has a question and what the server may receive after it. "PIN" gets the password, since
// the pattern for codes knows no such word. "One-time password" gets nothing although it names a
// password, because `one.?time` matches first of all what makes it a code. "Passcode" matches as
// `code` with `pass` before it.
test.each([
  ["(maria@box) Maria's Passwort: ", ['keyboard-interactive right']],
  ['密码：', ['keyboard-interactive right']],
  ['Adgangskode: ', ['keyboard-interactive right']],
  ['PIN: ', ['keyboard-interactive right']],
  ['Verification code: ', []],
  ['One-time password (OATH) for maria: ', []],
  ['Passcode or option (1-3): ', []],
])('the password answers "%s" unless that asks for a code', async (question, attempts) => {
  const server = await startServer({ asks: 'keyboard-interactive', question })
  await save(question, server.port, { password: 'right' })
  const answer = await testIt(question)
  expect(server.attempts).toEqual(attempts)
  // The user is shown the question itself, without the blanks around it: "Verification code: " is
  // quoted as "Verification code:".
  if (!attempts.length) expect(answer).toMatchObject({ error: expect.stringContaining(question.trim()) })
})

test('a window that asks for many things gives a wrong password once', async () => {
  const server = await startServer()
  await save('busy', server.port, { password: 'wrong' })
  const list = () => app.invoke('SshService.listDir', { connectionId: 'busy', path: '~' })
  // The first two requests run at the same time, the third starts only after both have failed. One
  // attempt in all therefore means that simultaneous requests share a sign-in, and that a refusal
  // is remembered for later ones.
  for (const answer of [...(await Promise.all([list(), list()])), await list()]) {
    expect(answer).toMatchObject({ code: 'SIGN_IN_REFUSED' })
  }
  expect(server.attempts).toEqual(['password wrong'])
})

test('a line that breaks during the sign-in is no refusal, and the next request tries again', async () => {
  const server = await startServer()
  await save('restarting', server.port, { password: 'right' })
  server.hangUp()
  const list = () => app.invoke('SshService.listDir', { connectionId: 'restarting', path: '~' })
  expect(await list()).toMatchObject({ code: 'UNREACHABLE' })
  // This failure comes from a step after the sign-in, as the password in `attempts` shows. So the
  // broken line before it was not remembered in the way a refusal is.
  expect(await list()).toMatchObject({ error: expect.stringContaining('no access to files') })
  expect(server.attempts).toEqual(['password right'])
})

test('a server with another key than before gets nothing, until the user trusts the new one', async () => {
  const server = await startServer()
  const changes: ChangedHostKey[] = []
  onTestFinished(app.on('SshService.hostKeyChanged', (change) => changes.push(change)))
  await save('changed', server.port, { password: 'right' })
  expect(await testIt('changed')).toEqual({ success: true })
  server.changeKey()
  // Emptied in place, because the server goes on adding to this same array.
  server.attempts.length = 0
  expect(await testIt('changed')).toMatchObject({ code: 'HOST_KEY_CHANGED' })
  const listed = await app.invoke('SshService.listDir', { connectionId: 'changed', path: '~' })
  expect(listed).toMatchObject({ code: 'HOST_KEY_CHANGED' })
  expect(server.attempts).toEqual([])
  const [change] = changes
  if (!change) throw new Error('Nobody was told.')
  // Both failed requests were reported, the test of the connection and the listing, with the same
  // content.
  expect(changes).toEqual([change, change])
  const { host, port, before, now } = change
  expect(change).toMatchObject({ connectionId: 'changed', port: server.port })
  expect(before).not.toBe(now)

  const trust = (key: string) => app.invoke('SshService.trustHostKey', { host, port, key })
  // Only the key that the server has shown can be trusted. Any other is an error, so an answer to
  // an outdated question changes nothing.
  expect(await trust('SHA256:other')).toMatchObject({ error: expect.any(String) })
  expect(await trust(now)).toEqual({ success: true })
  expect(await testIt('changed')).toEqual({ success: true })

  // Behind one name there may be several machines.
  server.changeKey()
  expect(await testIt('changed')).toMatchObject({ code: 'HOST_KEY_CHANGED' })
  const { now: key = '' } = changes.at(-1) ?? {}
  const beside = { host, port, key, isOneOfSeveral: true }
  expect(await app.invoke('SshService.trustHostKey', beside)).toEqual({ success: true })
  expect(await testIt('changed')).toEqual({ success: true })
  // The key changes twice more without `trustHostKey` in between, and both times the connection
  // succeeds: a key trusted with `isOneOfSeveral` does not push out the one before it.
  for (const _machine of ['first', 'second']) {
    server.changeKey(1)
    expect(await testIt('changed')).toEqual({ success: true })
  }

  // A key that the user's own `known_hosts` revokes is refused, even when it was learned here.
  const learned = await readFile(join(app.dataDir, 'known_hosts'), 'utf8')
  // The key learned last stands in the last line, after the name of the host. Without `trim`, the
  // line break at the end would make that last line empty.
  const [, type, blob] = learned.trim().split('\n').at(-1)?.split(' ') ?? []
  const ownList = join(app.home, '.ssh/known_hosts')
  // Fails if the folder exists already, so no earlier test may create `.ssh` in this home.
  await mkdir(dirname(ownList))
  await writeFile(ownList, `@revoked * ${type} ${blob}`)
  expect(await testIt('changed')).toMatchObject({ error: expect.stringContaining('revokes') })
  await rm(ownList)
  // The user's list now reads as empty, and the same key is accepted again: only the revocation
  // stood against it.
  await symlink('/dev/null', ownList)
  expect(await testIt('changed')).toEqual({ success: true })
  await rm(ownList)
})

test('the way leads over the jump host, which is checked as well and never gets the password behind it', async () => {
  const [jump, server] = [await startServer({ password: 'jump' }), await startServer()]
  await save('jump', jump.port, { username: 'guest', password: 'jump' })
  const proxyJump = `guest@127.0.0.1:${jump.port}`
  await save('behind', server.port, { password: 'right', proxyJump })
  expect(await testIt('behind')).toEqual({ success: true })
  // The jump host got its own password and was asked to lead to the server's address, nothing
  // else.
  expect([jump.attempts, jump.led]).toEqual([['password jump'], [`127.0.0.1:${server.port}`]])

  jump.changeKey()
  jump.attempts.length = 0
  expect(await testIt('behind')).toMatchObject({ code: 'HOST_KEY_CHANGED' })
  await app.invoke('SshService.deleteConnection', { id: 'jump' })
  // The jump host still shows its changed key, yet the answer is the missing password. So the
  // secrets for the whole way are looked up before any key is compared, and nothing is sent.
  expect(await testIt('behind')).toMatchObject({ code: 'SIGN_IN_MISSING' })
  expect(jump.attempts).toEqual([])
})

test('what the file has of servers is read as it was meant, and what cannot be read stays in it', async () => {
  const path = join(app.dataDir, 'ssh.json')
  const before = await app.invoke('SshService.listConnections')
  // The port is text and `mine` is a field that the application does not know. The list has to
  // answer the number 2222, while the file keeps both as they were written.
  const box = { id: 'box', name: 'Box', host: 'box.example', username: 'maria', port: '2222', mine: true }
  const strange = [{ id: 'half', name: 'Half', host: 'half.example' }, 'a remark']
  const content = { ssh: { groups: [], connections: [...strange, box] }, other: 'kept' }
  const list = () => app.invoke('SshService.listConnections')
  // Listens before the file is written, since the event could otherwise pass unnoticed.
  const changed = new Promise((resolve) => onTestFinished(app.on('SshService.configChanged', resolve)))
  await writeFile(path, JSON.stringify(content))
  await changed
  expect(await list()).toMatchObject([{ id: 'box', port: 2222, authType: 'password' }])

  // Half a file, as a reader may find it while another program writes. The list stays at what was
  // last read, and the next change writes the whole content back, including the entries that could
  // not be read.
  await writeFile(path, '{ "ssh": ')
  expect(await list()).toMatchObject([{ id: 'box' }])
  await app.invoke('SshService.createGroup', { id: 'group', name: 'Group' })
  await app.invoke('SshService.updateConnection', { id: 'box', groupId: 'group', password: 'secret' })
  await app.invoke('SshService.deleteGroup', { id: 'group' })
  const text = await readFile(path, 'utf8')
  // `toEqual` would fail on a further field, so this also proves that the new password is not in
  // the file. Deleting the group has set `groupId` to null.
  expect(JSON.parse(text)).toEqual({
    ssh: { groups: [], connections: [...strange, { ...box, groupId: null, updatedAt: expect.any(Number) }] },
    other: 'kept',
  })
  // Earlier tests had left connections, so the list with nothing but `box` was really replaced by
  // the file and not added to.
  expect(before.length).toBeGreaterThan(0)
  expect(app.log()).not.toContain('secret')
})

test('what cannot be connected says why', async () => {
  const key = join(app.home, 'key')
  const withKey = { authType: 'privateKey', privateKeyPath: key } as const
  const server = await startServer()
  // `reason` lets the page explain the failure in the user's language.
  const cases: [code: string, change: SshConnectionChange, reason?: string][] = [
    ['SIGN_IN_MISSING', { password: null }, 'noPassword'],
    ['KEY_UNREADABLE', { ...withKey, privateKeyPath: `${key}.ppk` }, 'unknownForm'],
    ['KEY_UNREADABLE', withKey, 'noKeyFile'],
    ['KEY_LOCKED', withKey, 'noPassphrase'],
    ['KEY_LOCKED', { passphrase: 'wrong' }, 'otherPassphrase'],
    ['UNREACHABLE', { passphrase: 'right', port: 70_000 }],
    ['UNREACHABLE', { port: 9 }, 'noServer'],
    ['UNREACHABLE', { port: Number(new URL(app.address).port) }],
  ]
  await save('odd', server.port)
  // This form of key cannot be read, and no passphrase would open it.
  await writeFile(`${key}.ppk`, 'PuTTY-User-Key-File-3: ssh-rsa\nEncryption: aes256-cbc\n')
  // The rows build on each other, since each change is made to the same connection. The row with
  // the passphrase "wrong" still has the key of the row before it, and the rows about ports
  // already have the right passphrase. The last port belongs to the application itself, which
  // listens there but speaks no SSH.
  for (const [index, [code, change, reason]] of cases.entries()) {
    // The row before this one needs the key file to be missing, so it is created only now.
    if (index === 3) execFileSync('ssh-keygen', ['-q', '-t', 'ed25519', '-N', 'right', '-f', key])
    await app.invoke('SshService.updateConnection', { id: 'odd', ...change })
    expect(await testIt('odd'), code).toMatchObject({
      ...{ code, error: expect.any(String) },
      ...(reason && { words: { reason } }),
    })
  }
  // Key and passphrase remain from the rows above, so only the port has to be put right. The huge
  // interval must not disturb the connection.
  await app.invoke('SshService.updateConnection', {
    id: 'odd',
    port: server.port,
    keepAliveInterval: 9_999_999,
  })
  expect(await testIt('odd')).toEqual({ success: true })
  // Keys in PKCS8, as OpenSSL writes them.
  for (const [type, passphrase] of Object.entries({ rsa: 'right', ecdsa: '' })) {
    const path = `${key}-${type}`
    execFileSync('ssh-keygen', ['-q', '-t', type, '-m', 'PKCS8', '-N', passphrase, '-f', path])
    await app.invoke('SshService.updateConnection', { id: 'odd', privateKeyPath: path, passphrase })
    expect(await testIt('odd')).toEqual({ success: true })
  }
  expect(await testIt('none')).toMatchObject({ code: 'NO_CONNECTION' })
})

test("the user's SSH agent signs in with whatever keys it has", async () => {
  const server = await startSshServer()
  const socket = join(server.home, 'agent')
  // With `-D` the agent stays in the foreground, so that ending this process ends the agent.
  const agent = spawn('ssh-agent', ['-D', '-a', socket], { stdio: 'ignore' })
  // The path of the agent's socket comes from the environment, which is fixed at the start. The
  // shared application cannot be used for this.
  const own = await startApplication({ files: server.files, env: { SSH_AUTH_SOCK: socket } })
  onTestFinished(async () => {
    await Promise.all([endProcess(agent), own.close(), server.close()])
  })
  const { id } = (await own.invoke('SshService.listConnections'))[0] ?? { id: '' }
  await own.invoke('SshService.updateConnection', { id, authType: 'agent' })
  const env = { ...process.env, SSH_AUTH_SOCK: socket }
  // The agent runs but holds no key yet. After `ssh-add` the same connection succeeds unchanged,
  // so neither the refusal nor the empty agent is held on to.
  expect(await own.invoke('SshService.testConnection', { id })).toMatchObject({ code: 'SIGN_IN_REFUSED' })
  execFileSync('ssh-add', ['-q', server.connection.privateKeyPath], { env, stdio: 'ignore' })
  expect(await own.invoke('SshService.testConnection', { id })).toEqual({ success: true })
})

test('the servers of an earlier version come along, and their passwords leave the file', async () => {
  const [server, keyring] = await Promise.all([startServer(), startKeyring()])
  const home = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
  const box = { id: 'box', name: 'Box', host: '127.0.0.1', port: server.port, username: 'maria' }
  const ssh = { groups: [], connections: [{ ...box, password: 'right' }] }
  await writeFile(join(home, '.quorvane.json'), JSON.stringify({ ssh, other: 1 }))
  const own = await startApplication({ home, env: keyring.env })
  // The application is closed first, so that the keyring is there for as long as it runs.
  onTestFinished(async () => {
    await own.close()
    await keyring.close()
  })
  expect(await own.invoke('SshService.listConnections')).toEqual([
    expect.not.objectContaining({ password: 'right' }),
  ])
  const text = await readFile(join(own.dataDir, 'ssh.json'), 'utf8')
  expect(JSON.parse(text)).toEqual({ ssh: { groups: [], connections: [box] } })
  // The file no longer has the password, so this sign-in proves that it was moved and not just
  // dropped.
  expect(await own.invoke('SshService.testConnection', { id: 'box' })).toEqual({ success: true })
})
