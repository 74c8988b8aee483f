/** Measures the real application where its user waits, one line each beside its goal. */
import { execFileSync } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { writeLongAnswer } from '../src/renderer/src/sample/answer-texts.ts'
import { startModelServer } from '../tests/peers/model-server/model-server.ts'
import { createPromptCache } from '../tests/peers/model-server/prompt-cache.ts'
import type { ReceivedRequest, Step } from '../tests/peers/model-server/script.ts'
import { configFor } from '../tests/support/agent-window.ts'
import { type Application, startApplication } from '../tests/support/application.ts'
import { composerOf, openWindow, startBrowser } from '../tests/support/browser.ts'
import { startDisplay } from '../tests/support/display.ts'
import { endProcess } from '../tests/support/end-process.ts'
import { openPage } from '../tests/support/page-modules.ts'
import { measureFarServer } from './measure-far-server.ts'
import { measureOddThings } from './measure-odd-things.ts'
import { measureSsh } from './measure-ssh.ts'
import { measureEmptyWindow, measureStart } from './measure-start.ts'
import { measureTerminal } from './measure-terminal.ts'

const now = () => performance.timeOrigin + performance.now()

// Compiled modules are kept, as in a start by npm: a host that compiles them itself takes 30 MB more.
process.env.NODE_COMPILE_CACHE ??= fileURLToPath(new URL('../node_modules/.cache/node', import.meta.url))

const { first, later, timesEmpty, search } = await measureStarts()
report('npm start to the first letter of a message', first, 1200, 'ms')
report('the same with 10,000 conversations', later, 1200, 'ms')
// This ratio tells more than the milliseconds where another machine has measured.
report('a start beside an empty window of its browser', timesEmpty, 1.5, '×')
report('a word in 500,000 messages', search, 1000, 'ms')

const ssh = await measureSsh()
report('uploading 500 MB to a server, beside `sftp`', ssh.upload, 1.2, '×')
report('the first 200 entries of 50,000 on a server', ssh.folder, 300, 'ms')
report('a letter to its echo from a server', ssh.letter, 10, 'ms')
const far = await measureFarServer()
report('saving a text on a server 200 ms away', far.save, 1000, 'ms')
report("an agent's change of one there", far.edit, 1600, 'ms')
report('uploading 800 MB of pictures, beside one such file', far.pictures, 2.5, '×')
const terminal = await measureTerminal()
report('a letter typed into a terminal on a server', terminal.letter, 25, 'ms')
report('longest frame while 100 MB are printed there', terminal.longestFrame, 50, 'ms')
report('Ctrl+C among them to the next prompt', terminal.stop, 500, 'ms')
report('the first entries of 50,000 in its tree', terminal.folder, 300, 'ms')

const odd = await measureOddThings()
report('an answer of the host while odd things come in', odd.answer, 1000, 'ms')
report('its memory then', odd.memory, 600, 'MB')

/** The last request of a turn with a hundred rounds. */
let lastOfRounds: ReceivedRequest | undefined
const model = await startModelServer()
model.nameConversations('Named')
const browser = await startBrowser()
const app = await startApplication({ files: configFor(`${model.address}/v1`) })
try {
  await fillLongSession(app)
  const page = await openWindow(browser, app.address)
  await composerOf(page).waitFor()

  report('Enter to the request, with prompt and tools', await measureSending(page), 10, 'ms')
  report('a piece of text to its paint', await measurePieces(page), 50, 'ms')
  report('longest frame, 20,000 words at 2,000 a second', await measureLongAnswer(page), 50, 'ms')
  report('opening a session of 2,000 messages', await measureOpening(page), 150, 'ms')
  report('longest frame, opening an answer of 28,000 words', await measureLongestFrame(page), 50, 'ms')
  const rounds = await measureRounds(page)
  report('a round of tool calls beside model and tool, first', median(rounds.slice(0, 9)), 5, 'ms')
  report('the same, hundredth', median(rounds.slice(-9)), 5, 'ms')
  report('what its service knows of the next turn', await measureKnown(page), 0.95, 'share')
  await page.close()
  const stored = await measureStoring(app)
  report('storing the first round of tool calls', median(stored.slice(0, 5)), 5, 'ms')
  report('storing the hundredth', median(stored.slice(-5)), 5, 'ms')
  report("the host's memory", hostMemory(app), 110, 'MB')
} finally {
  await Promise.all([browser.close(), model.close(), app.close()])
}
// Ends the process here, since the page's modules would go on trying to save their data.
process.exit()

function report(what: string, value: number, goal: number, unit: string) {
  // For a share the goal is a minimum, for all other figures a maximum.
  const mark = (unit === 'share' ? value >= goal : value <= goal) ? ' ' : '!'
  const digits = { '×': 1, share: 2 }[unit] ?? 0
  console.log(`${mark} ${what.padEnd(50)} ${value.toFixed(digits).padStart(6)} ${unit}   goal ${goal}`)
}

/**
 * Measures starts on a new home directory, and then with the conversations of many years, on one of which the window opens.
 */
async function measureStarts() {
  const display = await startDisplay()
  process.env.DISPLAY = display.name
  const home = await mkdtemp(join(tmpdir(), 'zenthari-bench-'))
  const starts: number[] = []
  const emptyWindows: number[] = []
  const measure = async () => {
    // The first starts also fill the caches, and don't count.
    await measureStart(home)
    await measureEmptyWindow(home)
    const own: number[] = []
    // Starts of the application and of an empty window take turns, so that what else the machine does meets both.
    for (let round = 0; round < 7; round++) {
      own.push(await measureStart(home))
      emptyWindows.push(await measureEmptyWindow(home))
    }
    starts.push(...own)
    // The shortest start counts, since other work on the machine can only make a start longer.
    return Math.min(...own)
  }
  const first = await measure()
  const app = await startApplication({ home })
  await fillLongSession(app)
  await endProcess(app.process)
  fillManyYears(join(app.dataDir, 'data.db'))
  const later = await measure()
  const search = await measureSearch(home)
  await display.close()
  await rm(home, { recursive: true, force: true, maxRetries: 5 })
  // Compares medians and not the shortest times: a single lucky one would make the figure jump.
  return { first, later, timesEmpty: median(starts) / median(emptyWindows), search }
}

/** Writes 10,000 conversations into the database itself, since the host would take minutes for them. */
function fillManyYears(file: string) {
  const db = new DatabaseSync(file)
  db.exec(`
    CREATE TEMP TABLE numbers AS
    WITH RECURSIVE counted(n) AS (VALUES (0) UNION ALL SELECT n + 1 FROM counted WHERE n < 9999) SELECT n FROM counted;
    INSERT INTO sessions (id, title, mode, created_at, updated_at)
    SELECT 'old ' || n, 'Conversation ' || n, 'chat', n, -n FROM numbers;
    INSERT INTO messages (id, session_id, role, content, created_at, sort_order)
    SELECT 'old ' || s.n || '-' || m.n, 'old ' || s.n, iif(m.n % 2, 'assistant', 'user'),
      '"' || hex(randomblob(300)) || '"', s.n, m.n
    FROM numbers s JOIN numbers m ON m.n < 50`)
  db.close()
}

async function measureSearch(home: string): Promise<number> {
  const app = await startApplication({ home })
  // The first search also gathers what was said, and does not count.
  await app.invoke('DbService.searchMessages', 'last message')
  const durations: number[] = []
  for (let round = 0; round < 5; round++) {
    const started = now()
    await app.invoke('DbService.searchMessages', 'last message')
    durations.push(now() - started)
  }
  await endProcess(app.process)
  return median(durations)
}

async function fillLongSession(app: Application) {
  const content = JSON.stringify(
    'A paragraph of an ordinary length, as people and models write them. '.repeat(6),
  )
  const times = { createdAt: 1, updatedAt: 1 }
  await app.invoke('DbService.createSession', { id: 'long', title: 'Long session', mode: 'chat', ...times })
  const messages = Array.from({ length: 2000 }, (_, index) =>
    app.invoke('DbService.addMessage', {
      id: `message-${index}`,
      sessionId: 'long',
      role: index % 2 ? 'assistant' : 'user',
      content: index === 1999 ? JSON.stringify('The last message.') : content,
      createdAt: index,
      sortOrder: index,
    }),
  )
  await Promise.all(messages)
  await app.invoke('DbService.createSession', { id: 'answer', title: 'Long answer', mode: 'chat', ...times })
  await app.invoke('DbService.addMessage', {
    id: 'answer',
    sessionId: 'answer',
    role: 'assistant',
    content: JSON.stringify(writeLongAnswer()),
    createdAt: 1,
    sortOrder: 0,
  })
  await app.invoke('DbService.createSession', {
    id: 'agent',
    title: 'Agent',
    mode: 'tavrin',
    workingFolder: app.home,
    ...times,
  })
  await app.invoke('DbService.createSession', {
    id: 'new',
    title: 'Short',
    mode: 'chat',
    createdAt: 2,
    updatedAt: 2,
  })
}

async function send(page: Page, text: string) {
  await composerOf(page).fill(text)
  // Nobody presses Enter sooner than this after the last letter.
  await sleep(50)
  await page.keyboard.press('Enter')
}

async function measureSending(page: Page): Promise<number> {
  await page.getByRole('button', { name: 'Agent', exact: true }).click()
  const durations: number[] = []
  for (let round = 0; round < 7; round++) {
    model.setScript([{ text: `answer ${round}` }])
    const pressed = page.evaluate(
      () =>
        new Promise<number>((resolve) => {
          const listen = (event: Event) => resolve(performance.timeOrigin + event.timeStamp)
          addEventListener('keydown', listen, { capture: true, once: true })
        }),
    )
    const arrived = model.received(model.requests.length + 1)
    await send(page, 'Go')
    const received = (await arrived).at(-1)?.receivedAt ?? 0
    durations.push(received - (await pressed))
    await page.getByText(`answer ${round}`).waitFor()
    await page.getByRole('button', { name: '停止 (Esc)' }).waitFor({ state: 'hidden' })
  }
  await page.getByRole('button', { name: 'Short', exact: true }).click()
  return median(durations)
}

async function measurePieces(page: Page): Promise<number> {
  const sent: number[] = []
  const steps = Array.from({ length: 20 }, (_, index): Step[] => [
    { delay: 90 + index },
    {
      text: () => {
        sent.push(now())
        return `<${index}>`
      },
    },
  ])
  model.setScript(steps.flat())
  const painted = page.evaluate(
    () =>
      new Promise<number[]>((resolve) => {
        const times: number[] = []
        const look = () => {
          const last = document.querySelector('ol > li:last-child')?.textContent ?? ''
          while (last.includes(`<${times.length}>`)) times.push(performance.timeOrigin + performance.now())
          if (times.length === 20) resolve(times)
          // Looks again after the next frame, since the text may come into the page with that frame.
          else requestAnimationFrame(() => setTimeout(look))
        }
        look()
      }),
  )
  await send(page, 'Go')
  const times = await painted
  return median(times.map((time, index) => time - (sent[index] ?? 0)))
}

async function measureLongAnswer(page: Page): Promise<number> {
  const steps = Array.from({ length: 20_000 }, (_, index): Step[] => [
    { text: index % 60 === 59 ? 'word.\n\n' : 'word ' },
    ...(index % 20 === 19 ? [{ delay: 10 }] : []),
  ])
  model.setScript([...steps.flat(), { text: 'The end.' }])
  const longest = page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        let before = performance.now()
        let longest = 0
        const look = (time: number) => {
          longest = Math.max(longest, time - before)
          before = time
          if (document.querySelector('ol > li:last-child')?.textContent?.includes('The end.'))
            resolve(longest)
          else requestAnimationFrame(look)
        }
        requestAnimationFrame(look)
      }),
  )
  await send(page, 'Go')
  return longest
}

function measureOpening(page: Page): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const row = [...document.querySelectorAll('nav button')].find(
          (button) => button.textContent === 'Long session',
        )
        const start = performance.now()
        ;(row as HTMLElement).click()
        const look = () => {
          if (document.body.textContent?.includes('The last message.')) {
            requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)))
          } else requestAnimationFrame(look)
        }
        look()
      }),
  )
}

/** The longest frame from the click on, until all of the answer is there. */
function measureLongestFrame(page: Page): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const rows = [...document.querySelectorAll<HTMLElement>('nav button')]
        rows.find(({ textContent }) => textContent === 'Long answer')?.click()
        let [before, longest] = [performance.now(), 0]
        const look = (time: number) => {
          longest = Math.max(longest, time - before)
          before = time
          const isWhole = [...document.querySelectorAll('h2')].some(
            (title) => title.textContent === 'Chapter 1',
          )
          if (isWhole) resolve(longest)
          else requestAnimationFrame(look)
        }
        requestAnimationFrame(look)
      }),
  )
}

/**
 * Measures from the end of the model's answer to its next request. The tool has nothing to list, so it takes no time; its
 * input has arrived by then, since no model writes thousands of letters in a moment.
 */
async function measureRounds(page: Page): Promise<number[]> {
  const requests: ReceivedRequest[] = []
  model.setScript((request) => {
    // Drops the earlier requests: keeping a hundred of this size would slow this server down.
    for (const earlier of requests) earlier.body = undefined
    model.requests.length = 0
    requests.push(request)
    lastOfRounds = request
    if (requests.length > 101) return [{ text: 'All done.' }]
    return [{ tool: 'TaskList', input: { text: 'x'.repeat(4000) } }, { delay: 100 }]
  })
  await page.getByRole('button', { name: 'Agent', exact: true }).click()
  await send(page, 'Go')
  await page.getByText('All done.').waitFor({ timeout: 60_000 })
  return requests.slice(1).map(({ receivedAt }, index) => receivedAt - (requests[index]?.answeredAt ?? 0))
}

/**
 * Sends "Thanks" behind the hundred rounds, and answers how much of this request begins as the one before it did: for what a
 * service has read a moment ago it asks a tenth of the price.
 */
async function measureKnown(page: Page): Promise<number> {
  const cache = createPromptCache()
  if (lastOfRounds) cache.read(lastOfRounds)
  const before = model.requests.length
  model.setScript([{ text: 'You are welcome.' }])
  await send(page, 'Thanks')
  const [request] = (await model.received(before + 1)).slice(before)
  return request ? cache.read(request).share : 0
}

/** Measures how long a run waits in each round until its call, with an input of 4 KB, and the result are stored. */
async function measureStoring(app: Application): Promise<number[]> {
  openPage(app.address)
  const { useChatStore } = await import('#renderer/stores/chat-store.ts')
  const { appendToolUse } = await import('#renderer/stores/chat/content.ts')
  const chat = useChatStore.getState()
  const sessionId = chat.createSession('tavrin')
  const id = 'answer'
  chat.addMessage(sessionId, { id, role: 'assistant', content: '', createdAt: 1 })
  await chat.whenStored(sessionId)
  const durations: number[] = []
  for (let round = 0; round < 100; round++) {
    const input = { text: 'x'.repeat(4000) }
    const call = { type: 'tool_use' as const, id: `call-${round}`, name: 'Write', input }
    const result = { type: 'tool_result' as const, toolUseId: call.id, content: 'done' }
    const started = now()
    chat.growMessage(sessionId, id, (message) => appendToolUse(message, call))
    chat.updateMessage(sessionId, id, { usage: { inputTokens: round, outputTokens: 1 } })
    const message = { id: `result-${round}`, role: 'user' as const, content: [result], createdAt: 1 }
    chat.addMessage(sessionId, message)
    await chat.whenStored(sessionId)
    durations.push(now() - started)
  }
  return durations
}

function hostMemory(app: Application): number {
  return Number(execFileSync('ps', ['-o', 'rss=', '-p', String(app.process.pid)])) / 1024
}

function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN
}
