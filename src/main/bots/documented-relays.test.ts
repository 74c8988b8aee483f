/** The programs that the documentation has its readers run where a platform cannot reach their machine. */
import { spawn } from 'node:child_process'
import { createCipheriv, createHash, createHmac } from 'node:crypto'
import { mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { startTelegram } from '#tests/peers/bots/telegram.ts'
import { startWeCom } from '#tests/peers/bots/wecom.ts'
import { startWhatsApp } from '#tests/peers/bots/whatsapp.ts'
import { soon, startBots } from '#tests/support/bots.ts'
import { endProcess } from '#tests/support/end-process.ts'
import { listen } from '#tests/support/listen.ts'

/** The test needs a symbolic link, which Windows does not let everybody make. */
const testOnLinux = test.runIf(process.platform === 'linux')

const PROJECT = new URL('../../../', import.meta.url)
const QUESTION = '今天有哪些订单？\n谢谢'
/**
 * In seconds, not milliseconds, as all three platforms write the time of a message.
 */
const now = () => Math.floor(Date.now() / 1000)

/** Telegram's updates: the message comes until the relay confirms it with a higher `offset`. */
const startUpdates = () =>
  listen(
    createServer(({ url = '' }, response) => {
      const chat = { id: 42, type: 'private' }
      const message = { message_id: 1, date: now(), chat, text: QUESTION, from: { id: 7, first_name: 'Ada' } }
      // Update 5 is handed out for every `offset` up to 5, and `offset=6` confirms it and gets an
      // empty list. A request without an `offset` gives `NaN`, which compares as false, so it gets
      // nothing either.
      const isNew = Number(url.match(/offset=(\d+)/)?.[1]) <= 5
      response.end(JSON.stringify({ ok: true, result: isNew ? [{ update_id: 5, message }] : [] }))
    }),
  )

const post = async (address: string, body: string, headers = {}) =>
  (await fetch(address, { method: 'POST', body, headers })).status

/**
 * Plays the platform's side: first the subscription check, whose challenge must come back
 * unchanged, then a message. The literals `verify` and `secret` must match the environment that
 * the table below gives the program.
 */
async function tellWhatsApp(relay: string) {
  const greeting = await fetch(`${relay}/?hub.mode=subscribe&hub.verify_token=verify&hub.challenge=1158`)
  expect(await greeting.text()).toBe('1158')
  const message = { id: 'wamid.1', from: '4917', timestamp: String(now()), text: { body: QUESTION } }
  const body = JSON.stringify({ entry: [{ changes: [{ value: { messages: [message] } }] }] })
  // The same body is refused without a signature and accepted with one, so the signature alone
  // makes the difference.
  expect(await post(relay, body)).toBe(403)
  const signature = createHmac('sha256', 'secret').update(body).digest('hex')
  expect(await post(relay, body, { 'X-Hub-Signature-256': `sha256=${signature}` })).toBe(200)
}

/**
 * With the `=` that `encrypt` appends, these 43 characters decode to 32 bytes, the key length of
 * AES-256.
 */
const AES_KEY = 'k'.repeat(43)

async function tellWeCom(relay: string) {
  const encrypt = (text: string) => {
    const key = Buffer.from(`${AES_KEY}=`, 'base64')
    const length = Buffer.alloc(4)
    length.writeUInt32BE(Buffer.byteLength(text))
    // The layout is 16 filler bytes, the length of the text, the text, and the receiver's id
    // `ww1`. The length counts bytes and not characters, which differ for the Chinese question,
    // and tells where the text ends and the id begins.
    const plain = Buffer.concat([Buffer.alloc(16, 'x'), length, Buffer.from(`${text}ww1`)])
    // Padding goes up to blocks of 32 bytes, so the cipher's own padding to 16 is turned off. The
    // 19 digits of the greeting make 16 + 4 + 19 + 3 = 42 bytes, which take 22 more to reach 64. A
    // length that already fits gets a whole block of 32.
    const padding = 32 - (plain.length % 32)
    const cipher = createCipheriv('aes-256-cbc', key, key.subarray(0, 16)).setAutoPadding(false)
    const padded = Buffer.concat([plain, Buffer.alloc(padding, padding)])
    return cipher.update(padded, undefined, 'base64') + cipher.final('base64')
  }
  const sign = (encrypted: string) => {
    // Sorting makes the signature independent of the order of the parts, so both sides reach the
    // same hash.
    const parts = ['token', '1409659813', '1372623149', encrypted].sort().join('')
    const msg_signature = createHash('sha1').update(parts).digest('hex')
    return { msg_signature, timestamp: '1409659813', nonce: '1372623149' }
  }
  const echostr = encrypt('1616140317555161061')
  const greeting = await fetch(`${relay}/?${new URLSearchParams({ ...sign(echostr), echostr })}`)
  expect(await greeting.text()).toBe('1616140317555161061')

  const sent = `<FromUserName><![CDATA[ada]]></FromUserName><CreateTime>${now()}</CreateTime>`
  const said = `<MsgType><![CDATA[text]]></MsgType><Content><![CDATA[${QUESTION}]]></Content><MsgId>1</MsgId>`
  const encrypted = encrypt(`<xml><ToUserName><![CDATA[ww1]]></ToUserName>${sent}${said}</xml>`)
  const body = `<xml><AgentID><![CDATA[1000002]]></AgentID><Encrypt><![CDATA[${encrypted}]]></Encrypt></xml>`
  expect(await post(relay, body)).toBe(403)
  expect(await post(`${relay}/?${new URLSearchParams(sign(encrypted))}`, body)).toBe(200)
}

testOnLinux.each([
  ['telegram', startTelegram, { BOT_TOKEN: '123:abc' }, undefined],
  ['whatsapp', startWhatsApp, { APP_SECRET: 'secret', VERIFY_TOKEN: 'verify' }, tellWhatsApp],
  ['wecom', startWeCom, { TOKEN: 'token', AES_KEY }, tellWeCom],
])('the program on the page %s passes on what people write', async (page, startPeer, env, tell) => {
  const [peer, updates, text] = await Promise.all([
    startPeer(),
    startUpdates(),
    readFile(new URL(`docs/docs/plugins/${page}.mdx`, PROJECT), 'utf8'),
  ])
  // Listening for a moment finds a free port. It has to be released before the program starts,
  // which then takes it over.
  const { address, close: freePort } = await listen(createServer())
  await freePort()
  // Takes the first `js` block that has something after the language on its opening line. Its port
  // is swapped for the free one, and Telegram's address for the local updates; on pages without
  // that address, the second replacement changes nothing.
  const program = text
    .match(/```js .*?\n(.*?)```/s)?.[1]
    ?.replace('8787', new URL(address).port)
    .replace('https://api.telegram.org', updates.address)
  const folder = await mkdtemp(join(tmpdir(), 'relay-'))
  // Node looks for the packages a module imports in the folders above it, and the temporary folder
  // has none of its own.
  await symlink(fileURLToPath(new URL('node_modules', PROJECT)), join(folder, 'node_modules'))
  await writeFile(join(folder, 'relay.mjs'), program ?? '')
  const relay = spawn(process.execPath, [join(folder, 'relay.mjs')], {
    env: { ...process.env, ...env, RELAY_KEY: 'key' },
    stdio: 'inherit',
  })
  const config = { ...peer.config, wsUrl: `${address.replace('http', 'ws')}/key` }
  const { app, bots } = await startBots([{ ...peer, config }])
  try {
    // Telegram has no `tell`, since its program fetches the messages itself.
    await tell?.(address)
    await soon(() => expect(bots[0].tasks).toMatchObject([{ content: QUESTION, chatType: 'p2p' }]))
  } finally {
    // The app and the relay end first, as they still use the peer, the updates and the folder that
    // are cleared away next.
    await Promise.all([app.close(), endProcess(relay)])
    await Promise.all([peer.close(), updates.close(), rm(folder, { recursive: true })])
  }
})
