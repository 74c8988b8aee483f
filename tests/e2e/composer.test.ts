import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { blackPicture } from '../support/black-picture.ts'
import { composerOf } from '../support/browser.ts'

let work: AgentWindow
beforeAll(async () => {
  work = await openAgentWindow({ devMode: true })
})
afterAll(() => work.close())

const field = () => composerOf(work.page)
/** Waits for the focus: an element that has just appeared takes it a moment later. */
const focused = (element: Locator) => element.and(work.page.locator(':focus')).waitFor()
const button = (name: string) => work.page.getByRole('button', { name, exact: true })
const picture = () => work.page.getByRole('img', { name: 'Picture 1' })
const lastBody = () => work.model.requests.at(-1)?.body as { messages: unknown[] }
const lastMessage = () => JSON.stringify(lastBody().messages.at(-1))

async function paste(content: { text: string } | 'photo' | 'screenshot') {
  await field().focus()
  await work.page.evaluate(async (content) => {
    const data = new DataTransfer()
    if (content === 'screenshot') {
      // A screenshot of a long page. Servers refuse a picture this high, however few bytes it has.
      const canvas = new OffscreenCanvas(100, 9000)
      canvas.getContext('2d')?.fillRect(0, 0, 100, 9000)
      data.items.add(new File([await canvas.convertToBlob()], 'image.png', { type: 'image/png' }))
    } else if (content === 'photo') {
      // No two pixels are alike, so that it takes 3 MB.
      const canvas = new OffscreenCanvas(1000, 1000)
      const pixels = new ImageData(1000, 1000)
      for (let at = 0; at < pixels.data.length; at += 1)
        pixels.data[at] = at % 4 === 3 ? 255 : Math.random() * 256
      canvas.getContext('2d')?.putImageData(pixels, 0, 0)
      data.items.add(new File([await canvas.convertToBlob()], 'image.png', { type: 'image/png' }))
    } else data.setData('text/plain', content.text)
    const event = new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true })
    document.activeElement?.dispatchEvent(event)
  }, content)
}

test('the Enter that confirms Chinese input sends nothing, and the next one does', async () => {
  const { page, model } = work
  model.setScript([{ text: 'Hello.' }])
  await field().focus()
  const keyboard = await page.context().newCDPSession(page)
  await keyboard.send('Input.imeSetComposition', { text: 'ni hao', selectionStart: 6, selectionEnd: 6 })
  // The key code 229 tells the page that the input method has taken the key.
  const enter = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 229 }
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...enter })
  await keyboard.send('Input.insertText', { text: '你好' })
  await keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...enter })
  expect([await field().inputValue(), model.requests.length]).toEqual(['你好', 0])
  await page.keyboard.press('Enter')
  await page.getByText('Hello.').waitFor()
  expect(lastMessage()).toContain('你好')
  expect(await field().inputValue()).toBe('')
})

test('what is typed before the sent text is drawn away belongs to the next message', async () => {
  const { page, model } = work
  model.setScript([{ text: 'Sent.' }])
  await field().fill('First')
  await field().evaluate(async (area: HTMLTextAreaElement) => {
    area.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
    while (area.value) await Promise.resolve()
    document.execCommand('insertText', false, 'Second')
  })
  await page.getByText('Sent.').waitFor()
  expect(await field().inputValue()).toBe('Second')
  await field().fill('')
})

test('the request behind an answer can be read at once, with a large picture in it', async () => {
  const { page, model } = work
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  model.setScript([{ text: 'All black.' }])
  await paste('photo')
  await picture().waitFor()
  await work.send('What is it?')
  await page.getByText('All black.').waitFor()
  await button('Retry').waitFor()
  await page.getByRole('article', { name: 'scripted' }).last().hover()
  await button('Request Debug').last().click()
  const request = page.getByRole('dialog', { name: 'Request Debug' })
  // The picture's data is shown shortened: a line as long as that takes the browser many seconds.
  await request.getByText(/\([34],\d{3},\d{3} characters\)/).waitFor({ timeout: 5000 })
  await request.getByRole('button', { name: 'Copy' }).click()
  await request.getByRole('button', { name: 'Copied' }).waitFor()
  const copied = await page.evaluate(async () => JSON.parse(await navigator.clipboard.readText()))
  expect(copied).toEqual(lastBody())
  await page.keyboard.press('Escape')
})

test('a table that is copied from a workbook is pasted as text, though it brings a picture along', async () => {
  const { page } = work
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  const copy = (types: string[]) =>
    page.evaluate(async (types) => {
      const canvas = new OffscreenCanvas(9, 9)
      canvas.getContext('2d')?.fillRect(0, 0, 9, 9)
      const content: Record<string, Blob | string> = {
        'text/plain': 'Month\tSum\nMay\t12',
        'text/html': '<table><tr><td>Month<td>Sum<tr><td>May<td>12</table>',
        'image/png': await canvas.convertToBlob(),
      }
      const item = new ClipboardItem(Object.fromEntries(types.map((type) => [type, content[type] ?? ''])))
      await navigator.clipboard.write([item])
    }, types)
  await copy(['text/plain', 'text/html', 'image/png'])
  await field().press('Control+v')
  await expect.poll(() => field().inputValue()).toBe('Month\tSum\nMay\t12')
  expect(await picture().count()).toBe(0)
  await field().fill('')

  await copy(['text/html', 'image/png'])
  await field().press('Control+v')
  await picture().waitFor()
  await button('Remove picture 1').click()
})

test('text and pictures stay with their conversation until they are sent', async () => {
  const { page, model } = work
  await paste('screenshot')
  await picture().waitFor()
  await page.getByText('As far as known, scripted cannot see pictures.').waitFor()
  await focused(field())
  await page.keyboard.type('What is this?')
  await button('New Conversation').click()
  await page.getByRole('heading', { name: 'Start a Create conversation' }).waitFor()
  await focused(field())
  expect([await field().inputValue(), await picture().count()]).toEqual(['', 0])
  await page.keyboard.type('Another matter')

  await page.reload()
  await expect.poll(() => field().inputValue()).toBe('Another matter')
  await button('Work').click()
  await picture().waitFor()
  expect(await field().inputValue()).toBe('What is this?')
  model.setScript([{ text: 'White.' }])
  await field().press('Enter')
  await page.getByText('White.').waitFor()
  const [, seen = ''] = lastMessage().match(/data:image\/png;base64,([^"]+)/) ?? []
  expect(Buffer.from(seen, 'base64').readUInt32BE(20)).toBe(2000)
  expect([await field().inputValue(), await picture().count()]).toEqual(['', 0])

  await page.reload()
  await page.getByText('White.').waitFor()
  expect(await field().inputValue()).toBe('')
  await page.keyboard.press('Control+n', { delay: 50 })
  // The user goes on typing right after Ctrl+N.
  await page.keyboard.type(' of importance')
  await expect.poll(() => field().inputValue()).toBe('Another matter of importance')
  await field().fill('')
})

test('a dropped picture is attached, and one that misses the composer changes nothing', async () => {
  const { app, page } = work
  const file = join(app.home, 'dropped.png')
  await writeFile(file, blackPicture(8))
  const mouse = await page.context().newCDPSession(page)
  const drop = async (x: number, y: number) => {
    const data = { items: [], files: [file], dragOperationsMask: 1 }
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await mouse.send('Input.dispatchDragEvent', { type, x, y, data })
  }
  // Playwright only clicks once the field stands still, so its position can be read then.
  await field().click()
  const { x = 0, y = 0 } = (await field().boundingBox()) ?? {}
  await drop(x + 20, 100)
  await drop(x + 20, y + 10)
  await picture().waitFor()
  await drop(x + 20, y + 10)
  await button('Remove picture 2').waitFor()
  // Removing all pictures with a key that is held a moment too long must not send the message.
  await button('Remove picture 1').press('Enter')
  await focused(button('Remove picture 1'))
  for (let press = 0; press < 3; press++) await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  await picture().waitFor({ state: 'detached' })
  await focused(field())
  expect(await page.getByRole('article').count()).toBe(0)
  // A damaged picture is not attached, since every model server would refuse the whole message because of it.
  await writeFile(file, Buffer.from('iVBORw0KGgo=', 'base64'))
  await drop(x + 20, y + 10)
  await page.getByText('Not attached: dropped.png').waitFor()
  expect(await picture().count()).toBe(0)
  expect(page.url().startsWith(app.address.split('#')[0] ?? '')).toBe(true)
})

test('a pasted megabyte stands beside the field, and is sent with what is written there', async () => {
  const { page, model } = work
  model.setScript([{ text: 'Much.' }])
  await button('Work').click()
  await page.getByText('White.').waitFor()
  await paste({ text: `${'log line\n'.repeat(120_000)}the end` })
  await page.getByText('1,080,007 chars').waitFor()
  await focused(field())
  await page.keyboard.type('Summarize:')
  await page.keyboard.press('Enter')
  await page.getByText('Much.').waitFor()
  expect(lastMessage()).toMatch(/Summarize:\\n\\nlog line(\\nlog line){119999}\\nthe end/)
  await page.getByText('1,080,007 chars').waitFor({ state: 'detached' })

  // The long text is not in the field while the message is edited either.
  model.setScript([{ text: 'Translated.' }])
  await button('Edit').click()
  const edited = page.getByRole('textbox', { name: 'Edit' })
  expect(await edited.inputValue()).toBe('Summarize:')
  await page.getByText('The other 1,080,009 characters stay as they are.').waitFor()
  await edited.fill('Translate:')
  await edited.press('Enter')
  await page.getByText('Translated.').waitFor()
  expect(lastMessage()).toMatch(/Translate:\\n\\nlog line(\\nlog line){119999}\\nthe end/)
})

test('what is written while the agent works can be changed and taken back before it is sent', async () => {
  const { page, model } = work
  model.setScript([{ text: 'Reading the invoices' }, { wait: 'forever' }])
  await button('Work').click()
  await work.send('Begin')
  await page.getByText('Reading the invoices').waitFor()
  await work.send('first')
  await work.send('second')
  const queue = page.getByRole('region', { name: 'Queued messages' })
  await queue.getByText('Queued messages · 2').waitFor()

  await queue.getByRole('button', { name: 'Edit queued message' }).first().click()
  await focused(queue.getByRole('textbox'))
  await page.keyboard.type(' thought')
  // Escape ends the editing of the queued message, and not the run.
  await page.keyboard.press('Escape')
  await queue.getByText('first', { exact: true }).waitFor()
  await queue.getByRole('button', { name: 'Edit queued message' }).first().click()
  await focused(queue.getByRole('textbox'))
  await page.keyboard.type(' thought')
  await page.keyboard.press('Enter')
  await queue.getByText('first thought').waitFor()
  // A key that is held a moment too long removes only one queued message. Playwright repeats a key that is down.
  await queue.getByRole('button', { name: 'Remove queued message' }).last().focus()
  for (let press = 0; press < 3; press++) await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  await expect.poll(() => queue.getByRole('listitem').count()).toBe(1)

  model.setScript([{ text: 'Next.' }])
  await button('Stop (Esc)').click()
  await page.getByText('Next.').waitFor()
  expect(lastMessage()).toContain('first thought')
  expect(lastMessage()).not.toContain('second')

  // A reload ends the agent's work, and puts its queued messages back into the composer.
  model.setScript([{ text: 'Reading on' }, { wait: 'forever' }])
  await work.send('Go on')
  await page.getByText('Reading on').waitFor()
  await work.send('third')
  await queue.getByText('third').waitFor()
  await page.keyboard.type('and more')
  await page.reload()
  await expect.poll(() => field().inputValue()).toBe('third\nand more')
  await field().fill('')
  await page.reload()
  await field().waitFor()
  await page.waitForTimeout(300)
  expect([await field().inputValue(), await queue.count()]).toEqual(['', 0])
})

test('what the agent takes while it is being changed stays with the user as they have it', async () => {
  const { page, model } = work
  const typed = Promise.withResolvers<void>()
  model.setScript([[{ text: 'Almost there.' }, { until: typed.promise }], [{ text: 'Taken.' }]])
  await work.send('Go on')
  await page.getByText('Almost there.').waitFor()
  await work.send('Use red')
  const queue = page.getByRole('region', { name: 'Queued messages' })
  await queue.getByRole('button', { name: 'Edit queued message' }).click()
  await focused(queue.getByRole('textbox'))
  await page.keyboard.type(', no, blue')
  typed.resolve()
  await page.getByText('Taken.').waitFor()
  await focused(field())
  expect(await field().inputValue()).toBe('Use red, no, blue')
  await field().fill('')
})

test('the arrow keys bring back what was sent, and then what was being written', async () => {
  const { page, model } = work
  await field().fill('unfinished')
  await page.keyboard.press('Home')
  await page.keyboard.press('ArrowUp')
  expect(await field().inputValue()).toBe('Use red')
  await page.keyboard.press('ArrowDown')
  expect(await field().inputValue()).toBe('unfinished')

  // The unfinished text survives a look at another conversation, and sending an earlier message again.
  await page.keyboard.press('Home')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Control+n')
  await button('Work').click()
  await expect.poll(() => field().inputValue()).toBe('Use red')
  model.setScript([{ text: 'Red again.' }])
  await field().press('Enter')
  await page.getByText('Red again.').waitFor()
  expect(await field().inputValue()).toBe('unfinished')
  await field().fill('')
})

test('the first letters of a text do not show the tokens of the one before', async () => {
  const tokens = () => work.page.locator('.composer-tokens').allTextContents()
  await field().fill('word '.repeat(100))
  await expect.poll(tokens).toEqual(['101 tokens'])
  await field().fill('')
  await field().fill('h')
  expect(await tokens()).not.toEqual(['101 tokens'])
  await field().fill('')
})

test('a conversation begins with the folder and the model that were chosen by keyboard', async () => {
  const { app, page, model } = work
  await mkdir(join(app.home, 'Desktop', 'site'), { recursive: true })
  const typed = Promise.withResolvers<void>()
  model.setScript([{ text: 'Begun.' }, { until: typed.promise }])
  await field().press('Control+n')
  await page.keyboard.press('Control+2')
  await page.getByRole('button', { name: 'Please select a working folder' }).press('Enter')
  await page.getByRole('dialog').getByRole('button', { name: 'site' }).press('Enter')
  await page.getByRole('button', { name: /^Select working folder: .*site$/ }).waitFor()
  await button('Model: scripted').press('Enter')
  await page.keyboard.type('scrip')
  await page.keyboard.press('Enter')
  await composerOf(page).fill('Go')
  // What is typed right behind Enter, however fast, belongs to the next message.
  await Promise.all(['Enter', ...'Next'].map((key) => page.keyboard.press(key)))
  await page.getByText('Begun.').first().waitFor()
  await page.keyboard.type(' one')
  expect(await composerOf(page).inputValue()).toBe('Next one')
  typed.resolve()
  expect(JSON.stringify(lastBody())).toContain(join(app.home, 'Desktop', 'site'))
})

test('in a low window all that waits to be sent leaves the buttons in sight', async () => {
  const { page, model, send } = work
  model.setScript([{ text: 'I begin.' }, { wait: 'forever' }])
  await button('Work').click()
  await send('Begin')
  for (let count = 0; count < 6; count++) await send('And then this and that. '.repeat(12))
  await field().fill('line\n'.repeat(40))
  await page.setViewportSize({ width: 640, height: 400 })
  const stop = await button('Stop (Esc)').boundingBox()
  expect(stop && stop.y + stop.height).toBeLessThan(400)
})
