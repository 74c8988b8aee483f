/**
 * Draws pages and pictures with the browser that every machine with this application has, without a window. The browser gets
 * its files from this script and reaches nothing else, so that no page can send out what it holds.
 */
import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdtemp, readFile, realpath, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { extname, join, sep } from 'node:path'
import querystring from 'node:querystring'
import { asStored, Refusal } from './command-line.mjs'
import { findBrowser } from './find-browser.mjs'

const TYPES = {
  '.html': 'text/html; charset=utf-8',
  '.htm': 'text/html; charset=utf-8',
  '.css': 'text/css',
  '.js': 'text/javascript',
  '.svg': 'image/svg+xml',
  '.pdf': 'application/pdf',
}
/** A page may load pictures, styles and scripts, but its scripts may not read the other files that lie beside it. */
const POLICY = 'connect-src data: blob:'
const LONGEST_WAIT = 60_000

/**
 * Calls `work` with a page of the browser: its `serveFile` and `serveBytes` give a file an address, `open` shows one, `ask`
 * sends a command to the browser.
 */
export async function withBrowser(work) {
  const program = findBrowser()
  if (!program)
    throw new Refusal(
      'No Chrome, Edge or Chromium was found. Ask the user to install one of them, or to name it in CHROMIUM_PATH.',
    )
  const served = new Map()
  const server = createServer(async (request, response) => {
    const [, key, ...names] = querystring.unescape(new URL(request.url, 'http://x').pathname).split('/')
    const content = await served
      .get(key)?.(names.join('/'))
      .catch(() => undefined)
    if (!content) return response.writeHead(404).end()
    const headers = {
      'Content-Type': content.type ?? 'application/octet-stream',
      'Content-Security-Policy': POLICY,
    }
    response.writeHead(200, headers).end(content.bytes)
  })
  await new Promise((resolve) => server.listen(0, '127.0.0.1', resolve))
  const host = `127.0.0.1:${server.address().port}`
  // The application knows the folder by this name, and removes it at its next start if a sudden end has left it behind.
  const profile = await mkdtemp(join(tmpdir(), `zenthari-skill-${process.pid}-`))
  const browser = spawn(
    program,
    [
      '--headless=new',
      '--remote-debugging-pipe',
      // Without the next two flags, the browser on Windows starts itself anew, in a process without the pipe.
      '--do-not-de-elevate',
      '--edge-skip-compat-layer-relaunch',
      `--user-data-dir=${profile}`,
      '--no-first-run',
      '--no-default-browser-check',
      // The profile keeps no passwords, so the browser need not ask for that of the system's keyring.
      '--password-store=basic',
      '--use-mock-keychain',
      '--disable-gpu',
      '--disable-extensions',
      '--hide-scrollbars',
      '--force-color-profile=srgb',
      '--host-resolver-rules=MAP * ~NOTFOUND , EXCLUDE 127.0.0.1',
      // All addresses but that of the files from here, also those of other services on this machine, go to a proxy that does
      // not exist.
      '--proxy-server=http://127.0.0.1:9/',
      `--proxy-bypass-list=<-loopback>;${host}`,
      // WebRTC heeds neither the rules for names nor the proxy.
      '--webrtc-ip-handling-policy=disable_non_proxied_udp',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      'about:blank',
    ],
    { stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'] },
  )
  const ended = new Promise((resolve) => browser.once('close', resolve))
  try {
    const page = await connect(browser, ended)
    const serve = (read) => {
      const key = randomUUID()
      served.set(key, read)
      return `http://${host}/${key}`
    }
    return await work({
      ...page,
      /** `folder` holds the page's pictures and styles, `fonts` the letters that the system may lack. */
      async showPage(html, folder, fonts) {
        await page.open(
          `${serve(async (name) => (name === '' ? { bytes: html, type: TYPES['.html'] } : readIn(folder, name)))}/`,
        )
        if (!(await page.evaluate(lacksLetters))) return
        if (!fonts || !existsSync(join(fonts, 'index.css'))) {
          throw new Refusal(
            'This machine has no font for Chinese letters: they would all be boxes. Run the same command again with --fonts FOLDER; the instruction above the skill names the folder.',
          )
        }
        await page.evaluate(addLetters, `${serve((name) => readIn(fonts, name))}/index.css`)
      },
      serveFile: (path) =>
        serve(async () => ({ bytes: await readFile(path), type: TYPES[extname(path).toLowerCase()] })),
      serveBytes: (bytes, ending) => serve(async () => ({ bytes, type: TYPES[ending] })),
    })
  } finally {
    server.closeAllConnections()
    server.close()
    browser.kill()
    const isOver = await Promise.race([
      ended.then(() => true),
      new Promise((resolve) => setTimeout(resolve, 5000).unref()),
    ])
    if (!isOver) browser.kill('SIGKILL')
    // The browser's last processes may still be writing into the profile.
    await rm(profile, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 }).catch(
      () => undefined,
    )
  }
}

async function readIn(folder, name) {
  // Markdown and HTML may name a picture with "%20" for a blank.
  for (const each of new Set([name, querystring.unescape(name)])) {
    const path = asStored(join(folder, each))
    if (each.split(/[\\/]/).includes('..') || !existsSync(path)) continue
    // A link may lead to any file of the user, which would then stand in the page, unseen.
    const [root, real] = [await realpath(folder), await realpath(path)]
    // At the top of a drive, the folder ends with its slash already.
    if (real.startsWith(root.endsWith(sep) ? root : root + sep))
      return { bytes: await readFile(real), type: TYPES[extname(each).toLowerCase()] }
  }
  return undefined
}

/** Runs in the browser. Letters without a font are all drawn alike. */
function lacksLetters() {
  if (!/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u.test(document.body.textContent)) return false
  const draw = (letter) => {
    const canvas = document.createElement('canvas')
    const context = canvas.getContext('2d')
    context.font = '40px sans-serif'
    context.fillText(letter, 0, 40)
    return canvas.toDataURL()
  }
  return draw('国') === draw('书')
}

/** Runs in the browser. Adds a font for Chinese letters behind the fonts that the page asks for. */
async function addLetters(address) {
  const styles = Object.assign(document.createElement('link'), { rel: 'stylesheet', href: address })
  await new Promise((resolve) => {
    styles.onload = resolve
    document.head.append(styles)
  })
  await document.fonts.load('16px "Noto Sans SC Variable"', document.documentElement.outerHTML)
  const elements = [...document.body.querySelectorAll('*'), document.body]
  const families = elements.map((element) => getComputedStyle(element).fontFamily)
  for (const [index, { style }] of elements.entries())
    style.setProperty('font-family', `${families[index]}, "Noto Sans SC Variable"`, 'important')
  // A change of `textRendering` has all words drawn anew. Otherwise the browser would keep the boxes that it has drawn for
  // missing letters.
  document.body.style.textRendering = 'geometricPrecision'
}

async function connect(browser, ended) {
  const [, , , input, output] = browser.stdio
  const waiting = new Map()
  const listeners = new Set()
  let last = 0
  let rest = ''
  const failAll = (reason) => {
    for (const { reject } of waiting.values()) reject(new Refusal(reason))
    waiting.clear()
  }
  browser.once('error', ({ message }) => failAll(`The browser could not be started: ${message}`))
  ended.then(() => failAll('The browser ended by itself. Run the same command again.'))
  browser.stderr.setEncoding('utf8').on('data', (text) => {
    if (text.includes('remote debugging is disallowed by the system admin'))
      failAll(
        'The administrator of this computer lets no program control a browser, so nothing can be drawn here.',
      )
  })
  input.on('error', () => undefined)
  output.setEncoding('utf8').on('data', (chunk) => {
    const messages = (rest + chunk).split('\0')
    rest = messages.pop()
    for (const message of messages.map((text) => JSON.parse(text))) {
      const call = waiting.get(message.id)
      waiting.delete(message.id)
      if (message.error) call?.reject(new Error(message.error.message))
      else call?.resolve(message.result)
      if (message.method) for (const listen of listeners) listen(message)
    }
  })
  const send = (method, params, sessionId) =>
    new Promise((resolve, reject) => {
      last += 1
      const id = last
      const late = setTimeout(
        () => reject(new Refusal('The browser did not answer in a minute. Try fewer or smaller files.')),
        LONGEST_WAIT,
      )
      const done = (settle) => (value) => {
        clearTimeout(late)
        settle(value)
      }
      waiting.set(id, { resolve: done(resolve), reject: done(reject) })
      input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  const { targetId } = await send('Target.createTarget', { url: 'about:blank' })
  const { sessionId } = await send('Target.attachToTarget', { targetId, flatten: true })
  const ask = (method, params = {}) => send(method, params, sessionId)
  await ask('Page.enable')
  return {
    ask,
    async open(url) {
      const loaded = new Promise((resolve, reject) => {
        const late = setTimeout(
          () => reject(new Refusal('The page did not finish loading in a minute.')),
          LONGEST_WAIT,
        )
        const listen = ({ method }) => {
          if (method !== 'Page.loadEventFired') return
          clearTimeout(late)
          listeners.delete(listen)
          resolve()
        }
        listeners.add(listen)
      })
      await Promise.all([loaded, ask('Page.navigate', { url })])
    },
    /** Runs the function `work` within the page. Arguments and result can only be plain data. */
    async evaluate(work, ...args) {
      const expression = `(${work})(...${JSON.stringify(args)})`
      const { result, exceptionDetails } = await ask('Runtime.evaluate', {
        expression,
        awaitPromise: true,
        returnByValue: true,
      })
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
      return result.value
    },
  }
}
