/** A window in which somebody has worked for weeks: a list full of conversations, and a folder for the one that is open. */
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import type { AgentWindow } from '#tests/support/agent-window.ts'
import { connect } from '#tests/support/application.ts'
import { composerOf } from '#tests/support/browser.ts'

/** A conversation in the list. One without a folder to work on has the mode `chat`. */
export type Earlier = [daysAgo: number, icon: string, messages: number, title: string, mode?: 'chat']

export interface Work {
  /** The language and country in which the window writes times. */
  locale: 'zh-CN' | 'en-US'
  title: string
  icon: string
  /** The working folder. An absolute path need not exist, as long as nothing is done in it. */
  folder: string
  files?: Record<string, string>
  earlier: Earlier[]
}

const DAY = 24 * 60 * 60 * 1000

export async function fillWindow({ app, page, folder }: AgentWindow, work: Work): Promise<void> {
  const workingFolder = resolve(folder, work.folder)
  for (const [path, text] of Object.entries(work.files ?? {})) {
    const file = join(workingFolder, path)
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, text)
  }
  // The host serves the page that came last, so the window's own page leaves before this client connects.
  await composerOf(page).waitFor()
  await page.goto('about:blank')
  const client = connect(app.address)
  const now = Date.now()
  const { title, icon } = work
  const open = { id: 'open', title, icon, mode: 'tavrin', workingFolder, createdAt: now, updatedAt: now }
  await client.invoke('DbService.createSession', open)
  await client.invoke('DbService.deleteSession', 'work')
  for (const [index, [daysAgo, icon, count, title, mode = 'tavrin']] of work.earlier.entries()) {
    const id = `earlier-${index}`
    const createdAt = now - daysAgo * DAY - index * 60_000
    const session = { id, title, icon, mode, createdAt, updatedAt: createdAt }
    await client.invoke('DbService.createSession', session)
    const messages = Array.from({ length: count }, (_, place) => ({
      id: `${id}-${place}`,
      sessionId: id,
      role: place % 2 ? 'assistant' : 'user',
      content: JSON.stringify(title),
      createdAt,
      sortOrder: place,
    }))
    await client.invoke('DbService.replaceMessages', { sessionId: id, messages })
  }
  client.close()
  await moveToMorning(page, work.locale)
  await page.goto(app.address)
  await page.getByRole('button', { name: title }).click()
}

/** Moves the page to a time zone in which it is ten in the morning, so that the picture always shows that time. */
async function moveToMorning(page: Page, locale: string) {
  const session = await page.context().newCDPSession(page)
  const hours = (34 - new Date().getUTCHours()) % 24
  const offset = hours > 12 ? hours - 24 : hours
  // The names of these time zones have the opposite sign: "Etc/GMT-8" is eight hours ahead.
  const timezoneId = `Etc/GMT${offset > 0 ? '-' : '+'}${Math.abs(offset)}`
  await session.send('Emulation.setTimezoneOverride', { timezoneId })
  await session.send('Emulation.setLocaleOverride', { locale })
}
