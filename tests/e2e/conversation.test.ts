import { writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { connect } from '../support/application.ts'
import { composerOf } from '../support/browser.ts'
import { SOON } from '../support/soon.ts'

let window: AgentWindow
beforeAll(async () => {
  window = await openAgentWindow()
})
afterAll(() => window.close())

const paragraph = (name: string) =>
  `${name} ${'and so many words that they fill more than one line '.repeat(3)}\n\n`
const messages = () => window.page.getByRole('region', { name: 'messages' })
const lastAnswer = () => messages().getByRole('article', { name: 'scripted' }).last()

test('one notch of the wheel stops following, and then nothing moves what is read', async () => {
  const { page, model } = window
  model.setScript([{ text: Array.from({ length: 12 }, (_, index) => paragraph(`Early ${index}`)).join('') }])
  await window.send('First')
  await messages().getByText('Early 11').waitFor()
  await page.getByRole('button', { name: 'Retry' }).waitFor()
  const read = messages().getByText('Early 11')
  const drawn = await read.elementHandle()

  const thoughts = Array.from({ length: 400 }, (_, index) => [
    { thinking: `Thought ${index}. ` },
    { delay: 10 },
  ])
  const late = Array.from({ length: 12 }, (_, index) => ({ text: paragraph(`Late ${index}`) }))
  const turned = Promise.withResolvers<void>()
  model.setScript([...thoughts.flat(), { until: turned.promise }, ...late, { text: 'The end.' }])
  await window.send('Second')
  await lastAnswer().getByText('Thought 3.').waitFor()
  // Points beside the thoughts, since over them the wheel would scroll their own box.
  await messages().hover({ position: { x: 200, y: 20 } })
  await page.mouse.wheel(0, -100)
  await page.getByRole('button', { name: 'Scroll to bottom' }).waitFor()

  // The wheel turns smoothly, so that this waits until the text stands still.
  const places: (number | undefined)[] = []
  await expect
    .poll(async () => {
      places.push((await read.boundingBox())?.y)
      return places.length > 10 && new Set(places.slice(-10)).size
    }, SOON)
    .toBe(1)
  turned.resolve()
  await page.getByRole('button', { name: 'Retry' }).waitFor()
  expect((await read.boundingBox())?.y).toBe(places.at(-1))
  expect(await drawn?.evaluate((element) => element.isConnected)).toBe(true)
  expect(await lastAnswer().getByText('Thought 3.').isVisible()).toBe(true)

  await page.getByRole('button', { name: 'Scroll to bottom' }).click()
  await expect.poll(() => messages().getByText('The end.').isVisible(), SOON).toBe(true)
})

test('the end stays in view where a step folds while more text comes, until a key leads back', async () => {
  const { page } = window
  const distance = () => messages().evaluate((list) => list.scrollHeight - list.scrollTop - list.clientHeight)
  const change = (above: number, below: number) =>
    messages().evaluate(
      async (list, [above, below]) => {
        list.querySelector('li')?.style.setProperty('padding-top', `${above}px`)
        list.querySelector('footer')?.style.setProperty('height', `${below}px`)
        for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
      },
      [above, below],
    )
  await change(100, 100)
  expect(await distance()).toBe(0)
  // When something above gets shorter, the browser scrolls up to keep the rest in its place.
  await change(50, 300)
  expect(await distance()).toBe(0)
  // The end stays in view also when the page reads the new size at once, in a scroll event.
  await messages().evaluate((list) => {
    list.querySelector('li')?.style.setProperty('padding-top', '0')
    list.querySelector('footer')?.style.setProperty('height', '600px')
    list.dispatchEvent(new Event('scroll'))
  })
  await change(0, 600)
  expect(await distance()).toBe(0)
  // One pixel before the end still counts as the end, since sizes are reported in whole pixels.
  await messages().evaluate((list) => list.scrollBy(0, -1))
  await change(0, 700)
  expect(await distance()).toBe(0)
  // Closing and opening the panel beside the conversation breaks the lines anew.
  for (const _ of ['close', 'open']) {
    await page.keyboard.press('Control+Shift+B')
    await page.waitForTimeout(700)
    expect(await distance()).toBe(0)
  }

  await messages().focus()
  await page.keyboard.press('PageUp')
  await page.getByRole('button', { name: 'Scroll to bottom' }).waitFor()
  await change(0, 400)
  expect(await distance()).toBeGreaterThan(100)
  await page.getByRole('button', { name: 'Scroll to bottom' }).click()
})

test('a long answer opens at its end, where it can be read while the rest is drawn', async () => {
  const { page, model } = window
  const count = 1000
  model.setScript([
    { text: Array.from({ length: count }, (_, index) => paragraph(`Part ${index}:`)).join('') },
  ])
  await window.send('Tell me everything')
  const part = (index: number) => lastAnswer().getByText(`Part ${index}:`)
  const read = part(count - 4)
  await read.waitFor()
  await page.getByRole('button', { name: 'Retry' }).waitFor()
  await page.reload({ waitUntil: 'commit' })
  const isWhole = await page.evaluate(async () => {
    const text = () => document.querySelector('ol')?.textContent ?? ''
    while (!text().includes('Part 999:')) await new Promise(requestAnimationFrame)
    return text().includes('Part 0:')
  })
  expect(isWhole).toBe(false)
  await messages().hover({ position: { x: 200, y: 20 } })
  const place = async () => (await read.boundingBox())?.y ?? 0
  const atEnd = await place()
  await page.mouse.wheel(0, -200)
  // The button may show a moment before the wheel has had its effect.
  await page.getByRole('button', { name: 'Scroll to bottom' }).waitFor()
  await expect.poll(place).toBe(atEnd + 200)
  await part(0).waitFor()
  expect(await place()).toBe(atEnd + 200)
})

test('formulas and marks that never close are drawn as they come, and when their conversation is opened again', async () => {
  const { page, model } = window
  const answers = [
    '1. **Energy**:\n   \\[\n   E = mc^2\n   \\]\n2. **Mass**:\n   $$\n   m = E / c^2\n   $$\n3. 代入公式：$$S = \\frac{1}{2}ah$$',
    '**Result:**\n\\[ x = 1,\ny = 2 \\]\n\n> The law says\n> $$\n> F = ma\n> $$\n\n\\(\n=\\)',
    '| Name | Formula |\n|---|---|\n| Area | \\( A = \\pi r^2 \\) |\n| Set | $\\{1,2\\}$ |\n\n- Rows:\n  | a | b |\n  |---|---|\n  | 1 | $$ |',
    '- <details><summary>More\n  ```ts\n  const open = `${',
  ]
  const words = ['Energy', 'F = ma', 'Area', 'const open']
  for (const [index, answer] of answers.entries()) {
    model.setScript((answer.match(/[\s\S]{1,3}/g) ?? []).map((text) => ({ text })))
    await window.send(`Formula ${index}`)
    // Until the answer begins, the button of the last one still stands there.
    await lastAnswer()
      .getByText(words[index] ?? '')
      .last()
      .waitFor()
    await page.getByRole('button', { name: 'Retry' }).waitFor()
  }
  await page.reload()
  for (const word of words) await messages().getByText(word).last().waitFor()
})

test('what is selected in an answer stays selected and in its place while the answer grows', async () => {
  const { page, model } = window
  const code = Array.from({ length: 40 }, (_, line) => `const value${line} = compute(${line}) // words\n`)
  const pieces = [
    ...code,
    '```\n\n',
    ...Array.from({ length: 20 }, (_, index) => paragraph(`Below ${index}`)),
  ]
  const selected = Promise.withResolvers<void>()
  const rest = pieces.slice(12).flatMap((text) => [{ text }, { delay: 10 }])
  model.setScript([
    { text: `\`\`\`ts\n${pieces.slice(0, 12).join('')}` },
    { until: selected.promise },
    ...rest,
    { text: 'The end.' },
  ])
  await window.send('Write code')
  const block = lastAnswer().getByRole('group', { name: 'Code in ts' })
  await block.getByText('value11').waitFor()
  const { x = 0, y = 0 } = (await block.locator('code').boundingBox()) ?? {}
  const selection = () => page.evaluate(() => getSelection()?.toString())
  await page.mouse.move(x, y + 9)
  await page.mouse.down()
  await page.mouse.move(x + 30, y + 9, { steps: 3 })
  const before = await selection()
  expect(before).toMatch(/^cons/)
  selected.resolve()
  await lastAnswer().getByText('Below 4').waitFor()
  await page.mouse.move(x + 31, y + 9)
  expect(await selection()).toBe(before)
  await page.mouse.up()

  await lastAnswer().getByText('The end.').waitFor()
  await block.locator('.code-keyword').first().waitFor()
  expect(await selection()).toBe(before)
  await page.getByRole('button', { name: 'Retry' }).waitFor()
  const distance = () => messages().evaluate((list) => list.scrollHeight - list.scrollTop - list.clientHeight)
  await expect.poll(distance, SOON).toBe(0)
})

test('the space bar leads on to the end, and folding a step with it does not stop following', async () => {
  const { page, model } = window
  const toEnd = page.getByRole('button', { name: 'Scroll to bottom' })
  model.setScript([{ thinking: 'A thought of many lines.\n\n'.repeat(9) }, { text: 'Thought over.' }])
  await window.send('Think')
  await lastAnswer().getByText('Thought over.').waitFor()
  await page.getByRole('button', { name: 'Retry' }).waitFor()

  const step = lastAnswer().getByRole('button', { name: /^Thought/ })
  await step.press('Enter')
  await lastAnswer().getByText('A thought of many lines.').last().waitFor()
  await page.waitForTimeout(600)
  await step.press(' ')
  await lastAnswer().getByText('A thought of many lines.').last().waitFor({ state: 'detached' })
  await page.waitForTimeout(100)
  expect(await toEnd.count()).toBe(0)

  await messages().press('ArrowUp')
  await messages().press('ArrowUp')
  await toEnd.waitFor()
  await page.waitForTimeout(600)
  await messages().press(' ')
  await toEnd.waitFor({ state: 'detached' })
})

test('a conversation opens at its end, and leads back to where it was left', async () => {
  const { page, model } = window
  model.setScript([{ text: Array.from({ length: 30 }, (_, index) => paragraph(`Left ${index}`)).join('') }])
  for (const text of ['Once', 'Twice']) {
    await window.send(text)
    await page.getByRole('button', { name: 'Retry' }).waitFor()
  }
  const read = messages().getByText('Left 4').first()
  await messages().hover()
  await page.mouse.wheel(0, -10)
  await read.evaluate((text) => text.scrollIntoView({ block: 'center' }))
  await page.getByRole('button', { name: 'Scroll to bottom' }).waitFor()
  const place = await read.boundingBox()
  const back = messages().getByRole('button', { name: 'Back to where you were' })
  // The button that leads back is still there after the conversation was left and opened again.
  for (let visit = 0; visit < 2; visit++) {
    await page.keyboard.press('Control+n')
    await messages().waitFor({ state: 'detached' })
    await page.getByRole('navigation').getByText('Work', { exact: true }).click()
    await expect.poll(async () => ((await back.boundingBox())?.y ?? 800) < 800, SOON).toBe(true)
  }
  // The messages above the end are drawn in steps.
  await messages().getByText('Once').waitFor()
  await read.waitFor()
  await back.click()
  await expect.poll(() => read.boundingBox(), SOON).toEqual(place)
  await back.waitFor({ state: 'detached' })
})

test('a click that comes too late to stop an answer clears nothing unasked', async () => {
  const { page, model } = window
  const asked = Promise.withResolvers<void>()
  model.setScript([{ text: 'Half' }, { until: asked.promise }, { text: ' and whole' }])
  await window.send('Be quick')
  await page.getByRole('button', { name: 'Stop' }).waitFor()
  asked.resolve()
  const clear = page.getByRole('button', { name: 'Clear conversation' })
  const answer = page.getByText('Half and whole')
  const question = page.getByRole('alertdialog', { name: 'Clear all messages?' })
  await clear.dblclick()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await answer.waitFor()
  await clear.click()
  await question.getByRole('button', { name: 'Clear' }).click()
  await answer.waitFor({ state: 'detached' })
  await page.getByPlaceholder('Ask the assistant').and(page.locator(':focus')).waitFor()
  await page.getByRole('button', { name: 'Undo' }).click()
  await answer.waitFor()
})

test('a conversation reads the same after a reload, and each answer bears the name of its model', async () => {
  const { app, page, model, folder } = window
  // This client takes the host over from the window, which takes it back with the reload.
  const client = connect(app.address)
  const times = { createdAt: 2, updatedAt: 2 }
  await client.invoke('DbService.createSession', {
    id: 'older',
    title: 'Older',
    mode: 'tavrin',
    workingFolder: folder,
    ...times,
  })
  const row = { sessionId: 'older', createdAt: 1 }
  await client.invoke('DbService.addMessage', {
    ...row,
    id: 'question',
    role: 'user',
    content: '"Who?"',
    sortOrder: 0,
  })
  await client.invoke('DbService.addMessage', {
    ...row,
    id: 'answer',
    role: 'assistant',
    content: '"Me."',
    sortOrder: 1,
    providerId: 'gone',
    modelId: 'maker/another-model-20250514',
    usage: '{"inputTokens":1,"outputTokens":1}',
  })
  client.close()
  await page.reload()
  await page.getByRole('button', { name: 'Older', exact: true }).click()
  await messages().getByRole('article', { name: 'another-model' }).getByText('Me.').waitFor()

  model.setScript([
    [{ thinking: 'Hm.' }, { text: 'I look.' }, { tool: 'LS', input: { path: folder } }],
    [
      { text: 'It is **empty**. Put </think> behind ' },
      { text: 'and <think> before a thought.' },
      { stop: 'length' },
    ],
  ])
  await window.send('And the folder?')
  await lastAnswer().getByText('It is empty. Put </think> behind and <think> before a thought.').waitFor()
  await page.getByRole('button', { name: 'Retry' }).waitFor()
  await lastAnswer().getByText('reached its length limit').waitFor()
  // Leaves out the durations of calls, which only the window that has seen the calls knows.
  const read = async () => (await messages().innerText()).replace(/\n\d\.\ds\b/g, '')
  const live = await read()
  await page.reload()
  await page.getByRole('button', { name: 'Older', exact: true }).click()
  await expect.poll(read, SOON).toBe(live)
})

test('the last message can be worded differently by keyboard alone', async () => {
  const { page, model } = window
  model.setScript([{ text: 'Better.' }])
  await messages().getByRole('button', { name: 'Edit' }).focus()
  await page.keyboard.press('Enter')
  await page.keyboard.type(' Please.')
  await page.keyboard.press('Enter')
  await lastAnswer().getByText('Better.').waitFor()
  expect(await messages().getByRole('article').count()).toBe(4)
  await messages().getByText('And the folder? Please.').waitFor()

  // The editor of an earlier message stands open while the conversation goes on.
  await messages().getByRole('button', { name: 'Edit' }).focus()
  await page.keyboard.press('Enter')
  await page.keyboard.type(' Now.')
  await page.keyboard.press('Control+,')
  await page.getByRole('button', { name: 'Conversations', exact: true }).click()
  model.setScript([{ text: 'Good.' }])
  await window.send('Thanks')
  await lastAnswer().getByText('Good.').waitFor()
  const save = messages().getByRole('button', { name: 'Save & Resend' })
  for (const answer of ['Cancel', 'Confirm']) {
    await save.click()
    await page.getByRole('alertdialog').getByRole('button', { name: answer }).click()
  }
  await messages().getByText('And the folder? Please. Now.').waitFor()
  await messages().getByText('Thanks').waitFor({ state: 'detached' })
  // The focus goes to the composer: on an earlier message it would lead away from the answer.
  await composerOf(page).and(page.locator(':focus')).waitFor()
})

test('the new words of a message stay with their writer for as long as no model can be asked', async () => {
  const { page, model } = window
  const giveKey = async (key: string) => {
    await page.keyboard.press('Control+,')
    await page.getByRole('button', { name: 'AI Providers' }).click()
    await page.getByLabel('API Key').fill(key)
    await page.getByRole('button', { name: 'Conversations', exact: true }).click()
  }
  await giveKey('')
  await messages().getByRole('button', { name: 'Edit' }).focus()
  await page.keyboard.press('Enter')
  await page.keyboard.type(' At last.')
  await page.keyboard.press('Enter')
  await page.getByText('Authentication required').waitFor()
  await giveKey('key')
  model.setScript([{ text: 'Here.' }])
  await messages().getByRole('button', { name: 'Save & Resend' }).click()
  await lastAnswer().getByText('Here.').waitFor()
  await messages().getByText('Please. Now. At last.').waitFor()
})

test('the entries of a numbered list stand as close in a conversation as those of any other', async () => {
  const { model } = window
  model.setScript([{ text: '1. One\n2. Two\n\nor\n\n- Three\n- Four' }])
  await window.send('List')
  await lastAnswer().getByText('Four').waitFor()
  const heights = await lastAnswer()
    .locator('ol, ul')
    .evaluateAll((lists) => lists.map((list) => list.clientHeight))
  expect(heights).toEqual([heights[0], heights[0]])
})

test('the mark behind the last word takes no line of its own', async () => {
  const { page, model } = window
  const written = Promise.withResolvers<void>()
  model.setScript([{ text: '- One\n  - Two\n\n    Within' }, { until: written.promise }])
  await window.send('Nested')
  await lastAnswer().getByText('Within').waitFor()
  const height = () =>
    lastAnswer()
      .getByRole('list')
      .first()
      .evaluate((list) => list.clientHeight)
  const growing = await height()
  written.resolve()
  await page.getByRole('button', { name: 'Retry' }).waitFor()
  expect(await height()).toBe(growing)
})

test('an answer that fails again says so once', async () => {
  const { page, model, folder } = window
  const refused = { status: 401 }
  const failures = messages().getByText('Error:').filter({ visible: true })
  const asked = Promise.withResolvers<void>()
  const look = { tool: 'LS', input: { path: folder } }
  model.setScript([[look], [refused], [{ until: asked.promise }, refused], [{ wait: 'forever' }]])
  await window.send('Look once more')
  await failures.waitFor()
  await page.getByRole('button', { name: 'Retry' }).click()
  await failures.waitFor({ state: 'detached' })
  asked.resolve()
  await lastAnswer().getByText('Error:').waitFor()
  expect(await failures.count()).toBe(1)

  // An attempt that is stopped before its first word leaves the reason of the earlier failure in its place.
  await page.getByRole('button', { name: 'Retry' }).click()
  await page.getByRole('button', { name: 'Stop (Esc)' }).click()
  await page.getByRole('button', { name: 'Retry' }).waitFor()
  expect(await failures.count()).toBe(1)
})

test('a run says which folder does not answer, and goes on when that does; each file is asked for once', async () => {
  const { page, model, folder } = window
  const asked: (() => void)[] = []
  await page.routeWebSocket(/./, (socket) => {
    const host = socket.connectToServer()
    socket.onMessage((message) => {
      if (/FsService.readText.*AGENTS.md/.test(String(message))) asked.push(() => host.send(message))
      else host.send(message)
    })
  })
  await page.reload()
  await page.getByRole('button', { name: 'Older', exact: true }).click()
  const line = lastAnswer().getByText(`Reading the notes in ${basename(folder)}…`)
  model.setScript([{ text: 'I know them.' }])

  await composerOf(page).pressSequentially('What do my notes say?', { delay: 60 })
  await page.keyboard.press('Enter')
  await line.getByText('2s').waitFor()
  await page.getByRole('button', { name: 'Stop (Esc)' }).click()
  await line.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Retry' }).waitFor()

  await writeFile(join(folder, 'AGENTS.md'), 'Be kind.')
  await window.send('What do they say now?')
  await line.waitFor()
  expect(asked).toHaveLength(1)
  asked[0]?.()
  // The file is asked for again, since the first answer may be older than the second message.
  await expect.poll(() => asked.length, SOON).toBe(2)
  asked[1]?.()
  await lastAnswer().getByText('I know them.').waitFor()
  expect(await line.count()).toBe(0)
  expect(JSON.stringify(model.requests.at(-1)?.body)).toContain('Be kind.')
})
