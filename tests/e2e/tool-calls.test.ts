import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { blackPicture } from '../support/black-picture.ts'
import { composerOf } from '../support/browser.ts'

let work: AgentWindow
beforeAll(async () => {
  work = await openAgentWindow()
})
afterAll(() => work.close())

const allow = () => work.page.getByRole('button', { name: 'Allow' }).click()
/** The lines of all steps, without their times, which are only known for the latest run. */
const readLines = async () => {
  const lines = await work.page.locator('.ui-step-line').allInnerTexts()
  return lines.map((line) => line.replace(/\s*\d+\.\ds$/, '').replaceAll('\n', ' '))
}

/** Opens steps by keyboard: each one that opens moves the next for a moment, away from the pointer. */
const openSteps = async (answer: Locator, names: RegExp[]) => {
  for (const name of names) {
    await answer.getByRole('button', { name, expanded: false }).first().press('Enter')
  }
}

test('what an agent did reads the same after a restart, failures as failures', async () => {
  const { page, model, folder, send } = work
  await writeFile(join(folder, 'a.ts'), 'one\ntwo\nthree')
  const edit = { file_path: 'a.ts', old_string: 'one\ntwo', new_string: 'one\n2\n3' }
  model.setScript([
    [
      { tool: 'Read', input: { file_path: 'a.ts' } },
      { tool: 'Read', input: { file_path: 'missing.ts' } },
      { tool: 'Bash', input: { command: 'echo port taken; exit 1', run_in_background: true } },
      { tool: 'Edit', input: edit },
      { tool: 'Edit', input: edit },
      { tool: 'Bash', input: { command: 'echo out; echo err >&2; exit 3' } },
    ],
    [{ text: 'All done' }],
  ])
  await send('Go')
  await allow()
  await page.getByText('All done').waitFor()
  const group = 'failed Read 2 files'
  const others = ['failed Bash', 'a.ts +2 -1', 'a.ts +2 -1', 'failed Bash']
  await expect.poll(readLines).toEqual([group, ...others])
  const terminals = page.locator('.ui-terminal')
  expect(await terminals.first().innerText()).toMatch(/exit 1\nproc-\d+\n3 lines\n+port taken/)

  await page.reload()
  await page.getByText('All done').waitFor()
  await expect.poll(readLines).toEqual([group, 'done Read a.ts', 'failed Read', ...others])
  await page.getByText('ENOENT').waitFor()
  await page.getByText('old_string not found in file').waitFor()
  expect(await terminals.first().innerText()).toMatch(/exit 1\nproc-\d+\n3 lines\n+port taken/)
  expect(await terminals.last().innerText()).toMatch(/exit 3\n2 lines\n+out\nerr/)
})

test('what was read or removed shows as it stands in the file', async () => {
  const { page, model, folder, send } = work
  await writeFile(join(folder, 'rows.tsv'), '1\tone\n2\ttwo\n3\tthree')
  await mkdir(join(folder, 'kept/from/before'), { recursive: true })
  await writeFile(join(folder, 'kept/from/before/rows.tsv'), '')
  model.setScript([
    [
      { tool: 'Read', input: { file_path: 'rows.tsv', offset: 2, limit: 1 } },
      { tool: 'Read', input: { file_path: 'rows.tsv' } },
      { tool: 'Edit', input: { file_path: 'rows.tsv', old_string: '2\ttwo\n', new_string: '' } },
      { tool: 'Glob', input: { path: join(folder, 'kept'), pattern: '**/*.tsv' } },
    ],
    [{ text: 'It is gone' }],
  ])
  await send('Remove the second row')
  await page.getByText('It is gone').waitFor()
  const answer = page.getByRole('listitem').last()
  await openSteps(answer, [/Read 1 file/, /Read rows/, /Read rows/, /rows.tsv/])
  const lines = answer.locator('.code-line, .diff > del')
  const readNumbered = () =>
    lines.evaluateAll((found) =>
      found.map((line) => [line.getAttribute('data-line'), line.textContent?.trim()]),
    )
  await expect.poll(readNumbered).toEqual([
    ['2', '2\ttwo'],
    ['1', '1\tone'],
    ['2', '2\ttwo'],
    ['3', '3\tthree'],
    ['1', '2\ttwo'],
  ])

  // A click on a found file puts its path into the message, in a form that an agent can read.
  await openSteps(answer, [/Glob/])
  await answer.getByRole('button', { name: 'before/rows.tsv' }).click()
  await expect.poll(() => composerOf(page).inputValue()).toBe('kept/from/before/rows.tsv')
  await composerOf(page).clear()
})

test('every picture of a round shows as soon as it is there', async () => {
  const { page, model, folder, send } = work
  await writeFile(join(folder, 'one.png'), Buffer.alloc(9000))
  await writeFile(join(folder, 'two.png'), Buffer.concat([blackPicture(3000, 30), Buffer.alloc(1_000_000)]))
  const read = (file_path: string) => ({ tool: 'Read', input: { file_path } })
  model.setScript([
    [read('one.png'), read('two.png')],
    [{ text: 'I see them' }, { wait: 'forever' }],
  ])
  await send('Look at the pictures')
  await page.getByText('I see them').waitFor()
  const seen = [...JSON.stringify(model.requests.at(-1)?.body).matchAll(/base64,([^"]+)/g)]
  const widths = seen.map(([, picture = '']) => Buffer.from(picture, 'base64').readUInt32BE(16))
  expect(widths).toEqual([0, 2000])
  const answer = page.getByRole('listitem').last()
  await openSteps(answer, [/Read 2 files/, /one.png/, /two.png/])
  await expect.poll(() => answer.getByRole('img', { name: 'Tool output' }).count()).toBe(2)
  await page.keyboard.press('Escape')
})

test('a file that was not written because the window closed with its question does not count as new', async () => {
  const { page, model, send } = work
  model.setScript([{ tool: 'Write', input: { file_path: '/outside/late.txt', content: 'x' } }])
  await send('Write it')
  await page.getByRole('alertdialog').waitFor()
  await page.reload()
  await page.getByRole('button', { name: 'late.txt outside/late.txt +1 failed' }).waitFor()
  await page.getByText('Not run: the work was ended before').waitFor()
})

test('a file that was written over shows what went, and all files stay among the artifacts', async () => {
  const { page, model, folder, send } = work
  await writeFile(join(folder, 'old.md'), 'one\r\ntwo\r\nthree')
  const write = (path: string, content: string) => ({ tool: 'Write', input: { file_path: path, content } })
  const read = { tool: 'Read', input: { file_path: 'old.md' } }
  model.setScript([
    [write('new.md', 'a\n'), read, write('old.md', 'one\n2\nthree')],
    [{ text: 'Both written' }],
  ])
  await send('Write them')
  await page.getByText('Both written', { exact: true }).waitFor()
  model.setScript([{ text: 'Nothing left' }])
  await send('And now?')
  await page.getByText('Nothing left', { exact: true }).waitFor()
  await page.reload()
  await page.getByRole('button', { name: 'new.md new +1' }).waitFor()
  await page.getByRole('button', { name: 'old.md +1 -1' }).waitFor()
  expect(await page.locator('.diff del').last().innerText()).toBe('two')

  await page.getByRole('tab', { name: 'Artifacts' }).click()
  const files = page.locator('.artifact-rows')
  await files.getByText('new.md').first().waitFor()
  await files.getByText('old.md').first().waitFor()
})

test('a command shows its newest output, also after it was stopped', async () => {
  const { page, model, send } = work
  model.setScript([{ tool: 'Bash', input: { command: 'seq 1 100000; echo the end; sleep 60' } }])
  await send('Count')
  await allow()
  const terminal = page.locator('.ui-terminal').last()
  await terminal.getByText(/100000\s+the end/).waitFor()
  await page.keyboard.press('Escape')
  const answer = page.getByRole('listitem').last()
  await answer.locator('.ui-steps').getByText('Stopped', { exact: true }).waitFor()
  expect(await answer.getByText('Stopped', { exact: true }).count()).toBe(1)
  await terminal.getByText(/100000\s+the end/).waitFor()
  // A call that the user has stopped is no error.
  expect(await answer.getByText('Error', { exact: true }).count()).toBe(0)
  expect(await page.getByText('1 error').count()).toBe(0)
})

test('an output is followed while its last line grows and shrinks, until its reader scrolls up', async () => {
  const { page, model, send } = work
  // Each state of the last line stays long enough to be drawn, whatever else the machine does.
  const command = `seq 300; while sleep 0.4; do printf '\\r%90s' x; sleep 0.4; printf '\\r\\033[Ky'; done`
  model.setScript([{ tool: 'Bash', input: { command } }])
  await send('Show the progress')
  await allow()
  const output = page.locator('.ui-terminal pre').last()
  const place = () =>
    output.evaluate(async (box) => {
      const seen = { heights: new Set<number>(), tops: new Set<number>(), distances: new Set<number>() }
      while (seen.heights.size < 2 || seen.tops.size + seen.distances.size < 2) {
        await new Promise(requestAnimationFrame)
        seen.heights.add(box.scrollHeight)
        seen.tops.add(box.scrollTop)
        seen.distances.add(Math.round(box.scrollHeight - box.scrollTop - box.clientHeight))
      }
      return { tops: [...seen.tops], distances: [...seen.distances] }
    })
  await output.getByText('300').waitFor()
  expect((await place()).distances).toEqual([0])
  await output.hover()
  await page.mouse.wheel(0, -1500)
  await page.waitForTimeout(300)
  expect((await place()).tops).toHaveLength(1)
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Retry' }).waitFor()
})

test('of many calls in a row the latest are drawn, the running one among them, and the others on demand', async () => {
  const { page, model, send } = work
  const calls = Array.from({ length: 76 }, (_, at) => ({
    tool: 'Bash',
    input: { command: `echo call ${at}` },
  }))
  const last = { tool: 'Bash', input: { command: 'echo now; sleep 60' } }
  const waiting = Array(9).fill({ tool: 'Bash', input: { command: 'echo later' } })
  model.setScript([[...calls, last, ...waiting]])
  await send('Work')
  await allow()
  const terminals = page.getByRole('listitem').last().locator('.ui-terminal')
  // Waits longer than usual, since more than fifty commands run before this one.
  await terminals.last().getByText('now', { exact: true }).waitFor({ timeout: 120_000 })
  expect(await terminals.count()).toBe(52)
  await page.getByRole('button', { name: 'Show earlier calls (25)' }).click()
  await terminals.first().getByText('call 0', { exact: true }).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'failed Ran 86 commands' }).waitFor()
})

test('calls of several rounds stay open until something else follows them, and then folded', async () => {
  const { page, model, folder, send } = work
  await writeFile(join(folder, 'a.ts'), 'one')
  const read = { tool: 'Read', input: { file_path: 'a.ts' } }
  const [more, text] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
  model.setScript([
    [read, read],
    [{ until: more.promise }, read],
    [{ until: text.promise }, { text: 'Read thrice' }],
  ])
  await send('Read')
  const group = page
    .getByRole('listitem')
    .last()
    .getByRole('button', { name: /Read 1 file/ })
  for (const next of [more, text]) {
    await page
      .getByRole('listitem')
      .last()
      .getByRole('button', { name: /^done Read 1 file/ })
      .waitFor()
    await page.waitForTimeout(300)
    expect(await group.getAttribute('aria-expanded')).toBe('true')
    next.resolve()
  }
  await page.getByText('Read thrice').waitFor()
  await expect.poll(() => group.getAttribute('aria-expanded')).toBe('false')
  // The calls are still folded after a visit to another page.
  await page.keyboard.press('Control+,')
  await page.getByRole('button', { name: 'Conversations', exact: true }).click()
  await page.getByText('Read thrice').waitFor()
  expect(await group.getAttribute('aria-expanded')).toBe('false')
})

test('what waits for its turn says what it will do', async () => {
  const { page, model, send } = work
  const run = (command: string) => ({ tool: 'Bash', input: { command } })
  // This schedule is a list, which has functions called "at" and "every", and no times.
  const odd = { tool: 'CronAdd', input: { schedule: [] } }
  model.setScript([[run('sleep 60'), run('npm test'), { tool: 'Read', input: { file_path: 'a.ts' } }, odd]])
  await send('Work')
  await allow()
  await page.getByRole('button', { name: 'running Bash' }).waitFor()
  await expect
    .poll(async () => (await readLines()).slice(-3))
    .toEqual(['not begun yet Bash npm test', 'not begun yet Read a.ts', 'not begun yet CronAdd'])
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Retry' }).waitFor()
})

test('questions are answered by keyboard', async () => {
  const { page, model, send } = work
  const options = [{ label: 'Red' }, { label: 'Blue' }]
  const questions = [{ question: 'Which colour?', options }, { question: 'Why?' }]
  model.setScript([[{ tool: 'AskUserQuestion', input: { questions } }], [{ text: 'Thanks' }]])
  await send('Ask me')
  await page.getByRole('button', { name: 'Blue' }).focus()
  await page.keyboard.press('Space')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.getByRole('group', { name: 'Why?' }).getByRole('textbox').and(page.locator(':focus')).waitFor()
  await page.keyboard.type('I like')
  // Escape leaves the text field, but does not close the question.
  await page.keyboard.press('Escape')
  // The user looks something up on another page.
  await page.keyboard.press('Control+n')
  await page.getByText('Start a Create conversation').waitFor()
  await page.getByRole('button', { name: 'Work', exact: true }).click()
  await page.getByRole('group', { name: 'Why?' }).getByRole('textbox').focus()
  await page.keyboard.press('End')
  await page.keyboard.type(' it')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.getByText('Thanks').waitFor()
  await page.getByText('A: Blue').waitFor()
  await page.getByText('A: I like it').waitFor()
  // The composer has the focus, since the button that sent the answers is gone.
  await composerOf(page).and(page.locator(':focus')).waitFor()
})

test('a reload takes no word from its user that is not sent yet', async () => {
  const { page, model, send } = work
  model.setScript([[{ tool: 'AskUserQuestion', input: { questions: [{ question: 'What for?' }] } }]])
  await send('Ask again')
  const answer = page.getByRole('group', { name: 'What for?' }).getByRole('textbox')
  await answer.fill('For the shop')
  await page.reload()
  await expect.poll(() => answer.inputValue()).toBe('For the shop')

  await page.getByText('Ask again').hover()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  const edited = page.getByRole('textbox', { name: 'Edit' })
  await edited.fill('Ask differently')
  await page.reload()
  await expect.poll(() => edited.inputValue()).toBe('Ask differently')
  await edited.press('Escape')
})

test('a question can be answered before its turn, and one that waits elsewhere is seen from everywhere', async () => {
  const { page, model, folder, send } = work
  const ask = (question: string) => ({
    tool: 'AskUserQuestion',
    input: { questions: [{ question, options: [{ label: `Yes, ${question}` }] }] },
  })
  const command = `until [ -e ${join(folder, 'go')} ]; do sleep 0.1; done`
  model.setScript([
    [{ tool: 'Bash', input: { command } }, ask('early'), ask('late')],
    [{ text: 'Both told' }],
  ])
  await send('Ask me twice')
  await allow()
  const answer = async (question: string) => {
    await page.getByRole('button', { name: `Yes, ${question}` }).click()
    await page.getByRole('button', { name: 'Submit' }).first().click()
    await page.getByText(`A: Yes, ${question}`).waitFor()
  }
  await answer('early')
  // The conversation is scrolled up when it is left, and opens at the question all the same.
  await page.getByRole('region', { name: 'messages' }).hover()
  await page.mouse.wheel(0, -2000)
  await page.getByRole('button', { name: 'Scroll to bottom' }).waitFor()
  await page.keyboard.press('Control+n')
  await page.getByText('Start a Create conversation').waitFor()
  expect(await page.title()).not.toContain('pending')
  await writeFile(join(folder, 'go'), '')
  await page.getByRole('listitem').filter({ hasText: 'Work' }).getByText('waiting').waitFor()
  await expect.poll(() => page.title()).toContain('(1 pending)')
  await page.getByRole('button', { name: '1 pending' }).click()
  const late = page.getByRole('button', { name: 'Yes, late' })
  await expect.poll(async () => ((await late.boundingBox())?.y ?? 800) < 800).toBe(true)
  await answer('late')
  await page.getByText('Both told').waitFor()
  await page.getByText('A: Yes, early').waitFor()
})

test('a screen reader hears each text of an answer once, when it is whole', async () => {
  const { page, model, send } = work
  const reader = await page.context().newCDPSession(page)
  const readAnnounced = async () => {
    const { nodes } = await reader.send('Accessibility.getFullAXTree')
    const isAnnounced = (node: (typeof nodes)[number] | undefined): boolean =>
      node?.properties?.some(({ name, value }) => name === 'live' && value.value === 'polite') ||
      (node?.parentId !== undefined && isAnnounced(nodes.find(({ nodeId }) => nodeId === node.parentId)))
    return nodes
      .filter((node) => node.role?.value === 'StaticText' && isAnnounced(node))
      .map(({ name }) => name?.value)
  }
  const looked = Promise.withResolvers<void>()
  model.setScript([
    [{ text: 'I look ' }, { delay: 300 }, { text: 'first.' }, { tool: 'LS' }],
    [{ until: looked.promise }, { text: 'There is **one** ' }, { delay: 300 }, { text: 'file.' }],
  ])
  await send('Look')
  const heard = new Set<string>()
  while (!heard.has('There is one file.')) {
    for (const text of await readAnnounced()) heard.add(text)
    if (heard.has('I look first.')) looked.resolve()
  }
  const pieces = [...heard].filter((text) => /look|There/.test(text))
  expect(pieces).toEqual(['I look first.', 'There is one file.'])
})
