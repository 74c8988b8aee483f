/*
 * Runs `translate` with the real stores against a model whose answers are scripted, and checks
 * both what the page shows and what the model was sent. The modules are loaded once, after the
 * page is open, and each test starts from the initial state of the translation store and an empty
 * list of requests. A test sets a script, translates, and compares `shown()` with `done(...)`.
 * Requests are read by their index, so tests that translate twice must clear the list or count on.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ModelRecord } from '#renderer/stores/provider/records.ts'
import { type ModelPage, openModelPage } from '#tests/support/model-page.ts'
import { beginPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'

let page: ModelPage
/**
 * Only types are named here. A normal import would run the modules before `openModelPage`, and
 * `translate.ts` already reads kept state and may set the store while it loads.
 */
let translation: typeof import('./translate.ts')
let store: typeof import('../../stores/translate-store.ts').useTranslateStore
let providers: typeof import('../../stores/provider-store.ts').useProviderStore
beforeAll(async () => {
  page = await openModelPage()
  translation = await import('./translate.ts')
  store = (await import('../../stores/translate-store.ts')).useTranslateStore
  providers = (await import('../../stores/provider-store.ts')).useProviderStore
  await beginPage()
  const { useSettingsStore } = await import('../../stores/settings-store.ts')
  // Some tests look for English words in the reasons, which come from the translated texts.
  useSettingsStore.setState({ language: 'en' })
})
afterAll(() => page.close())

beforeEach(() => {
  // Emptied in place, so that index 0 is the first request of the test.
  page.model.requests.splice(0)
  // The spaces around the text are there on purpose: what is sent and compared later is `Hallo
  // Welt` without them.
  store.setState({ ...store.getInitialState(), sourceText: ' Hallo Welt ', targetLanguage: 'en' })
  chooseModel()
})

/**
 * Sets up one provider with two models, of which `large` is active. What is passed in applies to
 * both, such as a `contextLength`.
 */
function chooseModel(model?: Partial<ModelRecord>) {
  const provider = { type: 'openai-chat' as const, apiKey: 'key', baseUrl: `${page.model.address}/v1` }
  const models = ['large', 'other'].map((id) => ({ id, name: id, enabled: true, ...model }))
  providers.setState({
    providers: [{ id: 'ours', name: 'Ours', enabled: true, createdAt: 0, ...provider, models }],
    activeProviderId: 'ours',
    activeModelId: 'large',
    activeTranslationProviderId: null,
  })
}

const allow = vi.fn(async (_path: string) => true)
const translate = () => translation.translate(allow)
/**
 * The source is left out, since it only repeats the text and language that were translated. A
 * missing outcome stays `undefined` instead of becoming an empty object.
 */
const shown = () => {
  const { translatedText, outcome, isTranslating } = store.getState()
  const { source: _source, ...ended } = outcome ?? {}
  return { translatedText, outcome: outcome && ended, isTranslating }
}
/**
 * Without `textBefore` the key is `undefined`, which `toEqual` treats like a missing one. It is
 * given only where the text shown comes from before the run.
 */
const done = (translatedText: string, outcome: object, textBefore?: 'whole' | 'part') => ({
  translatedText,
  outcome: { ...outcome, textBefore },
  isTranslating: false,
})
interface Body {
  messages: { role: string; content: string; tool_calls?: unknown[] }[]
}
const bodyOf = (index: number) => page.model.requests[index]?.body as Body
/**
 * Each request carries its conversation so far, so the last one holds the tool results of all
 * earlier rounds in it.
 */
const lastResults = () =>
  bodyOf(page.model.requests.length - 1)
    .messages.filter(({ role }) => role === 'tool')
    .map(({ content }) => content)

test('a text is sent as one that holds no orders, to the model chosen for it', async () => {
  store.setState({ overrideModel: { providerId: 'ours', modelId: 'other' }, sourceLanguage: 'de' })
  // A flat script is one answer in pieces. The agent tests use an array of arrays, with one answer
  // for each request.
  page.model.setScript([{ text: '<think>Well</think>Hello ' }, { text: 'world' }])
  await translate()
  expect(shown()).toEqual(done('Hello world', { how: 'finished', model: 'other' }))
  expect(page.model.requests[0]?.body).toMatchObject({
    model: 'other',
    temperature: 0.2,
    messages: [
      { role: 'system', content: expect.stringContaining('into English.\nSource language: German.') },
      { role: 'user', content: '<source_text>\nHallo Welt\n</source_text>' },
    ],
  })
  // The override counts for the translation alone and must not change the model chosen elsewhere.
  expect(providers.getState().activeModelId).toBe('large')
})

// In all three cases `Hello` has arrived in this very run, so it stays without a `textBefore`. A
// broken connection is a failure and not a cut-off, though there is text as well.
test.each([
  [
    'at its length limit',
    [{ text: 'Hello' }, { stop: 'length' }],
    'Hello',
    { how: 'cutOff', reason: 'length' },
  ],
  [
    'by the filter of the service',
    [{ text: 'Hello' }, { stop: 'content_filter' }],
    'Hello',
    { how: 'cutOff', reason: 'filter' },
  ],
  [
    'by a broken connection',
    [{ text: 'Hello' }, { error: { type: 'server_error', message: 'gone' } }],
    'Hello',
    { how: 'failed', reason: expect.stringContaining('Ours') },
  ],
])('an answer that ends %s says so, and stays', async (_name, script, text, outcome) => {
  page.model.setScript(script)
  await translate()
  expect(shown()).toEqual(done(text, outcome))
})

test.each([
  ['a refused key', [{ status: 401, body: 'no' }]],
  ['an empty answer', [{ text: ' ' }]],
  ['a limit that is reached while the model thinks', [{ thinking: 'Hm' }, { stop: 'length' }]],
])('after %s the translation from before is still there', async (_name, script) => {
  // No outcome is set beside this text, and such a text counts as whole.
  store.setState({ translatedText: 'Earlier' })
  page.model.setScript(script)
  await translate()
  const outcome = { how: 'failed', reason: expect.any(String) }
  expect(shown()).toEqual(done('Earlier', outcome, 'whole'))
  // An earlier translation that was only a part is still marked as a part.
  store.setState({ outcome: { how: 'stopped' } })
  // In the second pass the outcome from before is itself a failure marked as `part`. The mark has
  // to be carried on from it, or the partial text would pass for a whole one.
  for (let count = 0; count < 2; count++) {
    page.model.setScript(script)
    await translate()
    expect(shown()).toEqual(done('Earlier', outcome, 'part'))
  }
})

test('stopping keeps what is there, hangs up, and lets nothing more onto the page', async () => {
  page.model.setScript([{ text: 'Hel' }, { wait: 'forever' }])
  const ended = translate()
  await vi.waitFor(() => expect(store.getState().translatedText).toBe('Hel'), SOON)
  translation.stopTranslation()
  // Compared without waiting, since stopping ends the run at once.
  expect(shown()).toEqual(done('Hel', { how: 'stopped' }))
  await page.model.requests[0]?.hungUp
  await ended
  // The request that was hung up also comes to its end in `translate`, but a run that has ended
  // ignores a second outcome.
  expect(shown()).toEqual(done('Hel', { how: 'stopped' }))
})

test('a model that leaves most of a text out, or sends the marks of its source along, is not taken at its word', async () => {
  // The check for short translations applies only above 500 guessed tokens, so the sentence is
  // repeated until the source is about 3000 characters long.
  const sourceText = 'Ein Satz, der übersetzt wird. '.repeat(100)
  store.setState({ sourceText })
  page.model.setScript([{ text: '<source_text>\nIn short: a sentence.\n</source_text>' }])
  await translate()
  expect(shown()).toEqual(done('In short: a sentence.', { how: 'tooShort' }))
  // Far fewer characters, yet not too short: 100 times 8 characters are 2400 bytes in UTF-8,
  // against some 3100 of the source, well over a quarter.
  const whole = '一句要翻译的话。'.repeat(100)
  page.model.setScript([{ text: whole }])
  await translate()
  expect(shown()).toEqual(done(whole, { how: 'finished', model: 'large' }))
})

test('between the same language there is nothing to ask', async () => {
  store.setState({ sourceLanguage: 'en' })
  await translate()
  expect(shown()).toEqual(done('Hallo Welt', { how: 'sameLanguage' }))
  // The trimmed source is shown as its own translation before a model is even looked up.
  expect(page.model.requests).toEqual([])
})

/** As many pages as a contract has, in parts that are all alike but for their number. */
const parts = Array.from({ length: 40 }, (_, index) => `## Part ${index}\n\n${'Ware '.repeat(600)}\n\nEnde.`)
const translated = parts.map((part) => part.replaceAll('Ware', 'Good').replace('Ende', 'End'))
/**
 * From the third part on, `End.` stands in the buffer more than once. The parts come out in order
 * only if the last of them is replaced.
 */
const addPart = (index: number) => ({
  tool: 'Edit',
  input: { old_string: 'End.', new_string: `End.\n\n${translated[index]}` },
})

test('the agent translates fifty pages part by part, and corrects itself', async () => {
  store.setState({ agentMode: true, sourceText: parts.join('\n\n') })
  // The first call breaks off in the middle of its JSON, so nothing of it may reach the buffer.
  // The next request then carries the advice to write in parts.
  page.model.setScript([
    [{ tool: 'Write', input: `{"content":"## Part 0\\n\\nGoo` }, { stop: 'length' }],
    [{ tool: 'Write', input: { content: translated[0] } }],
    ...translated.slice(1).map((_, index) => [addPart(index + 1)]),
    [
      { tool: 'Edit', input: { old_string: 'Part 7\n', new_string: "Part $& costs $1, $' and $$\n" } },
      { tool: 'Edit', input: { old_string: 'nowhere', new_string: '' } },
      { tool: 'Write', input: { content: '翻译已完成。' } },
      // The model writes only the last part again, in place of the whole translation.
      { tool: 'Write', input: { content: translated.at(-1) } },
    ],
    [{ text: 'TRANSLATION_DONE' }],
  ])
  await translate()
  // The replacement is a function because `$&`, `$1`, `$'` and `$$` have a meaning in a
  // replacement string. The Edit tool must take them literally too.
  expect(shown()).toEqual(
    done(
      translated.join('\n\n').replace('Part 7\n', () => "Part $& costs $1, $' and $$\n"),
      {
        how: 'finished',
        model: 'large',
      },
    ),
  )
  expect(bodyOf(1).messages.at(-1)?.content).toContain('Write a long translation in parts')
  const { agentSteps } = store.getState()
  // One step for each of the 40 parts, and three more: the call that broke off, the round of
  // corrections and the closing words make 43.
  expect(agentSteps).toHaveLength(parts.length + 3)
  // The step before the closing words. A message that the work is done is refused as a text, and
  // so is a single part that would replace the whole buffer.
  expect(agentSteps.at(-2)?.calls).toMatchObject([
    { tool: 'Edit', subject: '"Part 7\n"', status: 'completed' },
    { tool: 'Edit', status: 'error', failure: { error: 'old_string not found in buffer' } },
    {
      tool: 'Write',
      length: 6,
      status: 'error',
      failure: { error: expect.stringContaining('TRANSLATION_DONE') },
    },
    {
      tool: 'Write',
      status: 'error',
      failure: { error: expect.stringMatching(/^Not written: it would replace \d+/) },
    },
  ])
})

test('a conversation without room for more is given up, and the next one goes on where it ended', async () => {
  // The first answer reports 7900 + 200 = 8100 tokens, which already counts as full for a length
  // of 10,000. The second conversation ends by the error of the service instead.
  chooseModel({ contextLength: 10_000 })
  store.setState({ agentMode: true, sourceText: 'Eins. Zwei. Drei.' })
  page.model.setScript([
    [{ tool: 'Write', input: { content: 'One.' } }, { usage: { input: 7900, output: 200 } }],
    [{ tool: 'Edit', input: { old_string: 'One.', new_string: 'One. Two.' } }],
    // The service may also be the first to find the conversation too long.
    [{ status: 400, body: { error: { message: 'prompt is too long' } } }],
    [{ tool: 'Edit', input: { old_string: 'Two.', new_string: 'Two. Three.' } }],
    [{ text: 'TRANSLATION_DONE' }],
  ])
  await translate()
  expect(shown()).toEqual(done('One. Two. Three.', { how: 'finished', model: 'large' }))
  const beginnings = page.model.requests.map((_, index) => JSON.stringify(bodyOf(index).messages[1]))
  // Only the system prompt and the task: the conversation has begun anew and knows the earlier
  // work just from the end of the buffer.
  expect(bodyOf(1).messages).toHaveLength(2)
  expect(beginnings[1]).toContain('<buffer_end>\\nOne.\\n</buffer_end>')
  expect(beginnings[3]).toContain('<buffer_end>\\nOne. Two.\\n</buffer_end>')
  // A new conversation remembers nothing, so each one needs the source text again.
  expect(beginnings.every((beginning) => beginning.includes('Eins. Zwei. Drei.'))).toBe(true)
})

test('what the agent writes shows while it arrives, and stays when it is stopped', async () => {
  store.setState({ agentMode: true })
  const text = `${'Hello world. '.repeat(4000)}The end.`
  // The JSON is never closed, so the call never runs and the buffer stays empty. What shows is
  // read from the unfinished input.
  page.model.setScript([{ tool: 'Write', input: `{"content":"${text}` }, { wait: 'forever' }])
  const ended = translate()
  // All that has come is shown, though no further piece follows.
  await vi.waitFor(() => expect(store.getState().translatedText).toBe(text), SOON)
  translation.stopTranslation()
  await ended
  expect(shown()).toMatchObject({ translatedText: text, outcome: { how: 'stopped' } })
})

/**
 * Gives source and translation the same structure, so that their headings can be compared one by
 * one.
 */
const chapters = (word: string, ...numbers: number[]) =>
  numbers.map((number) => `# ${word} ${number}\n\n${word} text.`).join('\n\n')

// Two of five headings are there in both cases, and only the place of the gap differs: after 1 and
// 2 it begins at chapter 3, between 1 and 5 at chapter 2.
test.each<
  [string, agentMode: boolean, script: Parameters<ModelPage['model']['setScript']>[0], outcome: object]
>([
  [
    'says that it is done',
    true,
    [[{ tool: 'Write', input: { content: chapters('Chapter', 1, 2) } }], [{ text: 'TRANSLATION_DONE' }]],
    { how: 'gap', gap: { what: 'headings', missing: 3, count: 5, first: 'Kapitel 3' } },
  ],
  [
    'leaves out the middle',
    false,
    [{ text: chapters('Chapter', 1, 5) }],
    { how: 'gap', gap: { what: 'headings', missing: 3, count: 5, first: 'Kapitel 2' } },
  ],
])(
  'a model that %s before all is translated has not finished, and goes on with the rest',
  async (...given) => {
    const [, agentMode, script, outcome] = given
    store.setState({ agentMode, sourceText: chapters('Kapitel', 1, 2, 3, 4, 5) })
    page.model.setScript(script)
    await translate()
    const part = store.getState().translatedText
    expect(shown()).toEqual(done(part, outcome))
    expect(translation.canGoOn(store.getState())).toBe(true)
    // The rest can only be added while the page still holds the source that was translated.
    expect(translation.canGoOn({ ...store.getState(), sourceText: 'Another' })).toBe(false)

    page.model.requests.splice(0)
    const whole = chapters('Chapter', 1, 2, 3, 4, 5)
    page.model.setScript([
      [{ tool: 'Edit', input: { old_string: part, new_string: whole } }],
      [{ text: 'TRANSLATION_DONE' }],
    ])
    // Going on uses the agent even in the case where `agentMode` is off.
    await translation.translate(allow, true)
    // `stringify` turns line breaks into `\n` escapes, so `.*` can reach from the buffer's end to
    // the note about the gap.
    expect(JSON.stringify(bodyOf(0).messages[1])).toMatch(/<buffer_end>.*3 of the 5 headings/)
    expect(shown()).toEqual(done(whole, { how: 'finished', model: 'large' }))
    expect(translation.canGoOn(store.getState())).toBe(false)
  },
)

test('an agent that asks whether to go on does so, and one that has said in other words that it is done has finished', async () => {
  store.setState({ agentMode: true, sourceText: 'Eins. Zwei.' })
  // The question leads to one more task, since the buffer has changed and the agent was not yet
  // told to go on. The second ending without the agreed word is accepted, and its words are kept
  // in `said`.
  page.model.setScript([
    [{ tool: 'Write', input: { content: 'One.' } }],
    [{ text: 'Shall I go on?' }],
    [{ tool: 'Edit', input: { old_string: 'One.', new_string: 'One. Two.' } }],
    [{ text: 'The translation is complete.' }],
  ])
  await translate()
  expect(shown()).toEqual(
    done('One. Two.', { how: 'finished', model: 'large', said: 'The translation is complete.' }),
  )
})

// Headings must be found inside a fence too, while comment lines that merely look like headings
// must not count as a gap when two become one.
test.each([
  ['put into a block of code', '# Eins\n\nText', '```markdown\n# One\n\nText\n```'],
  ['with fewer lines in its comments', '# Liest die Datei\n# und zählt\nx = 1', '# Reads and counts\nx = 1'],
])('a whole translation is finished, also %s', async (_, sourceText, text) => {
  store.setState({ sourceText })
  page.model.setScript([{ text }])
  await translate()
  expect(shown()).toEqual(done(text, { how: 'finished', model: 'large' }))
})

test('an agent that writes nothing has failed, and one that never ends is stopped', async () => {
  store.setState({ agentMode: true })
  // The text is said in the conversation and not written with a tool, so it does not count as a
  // translation.
  page.model.setScript([{ text: 'Hello world' }])
  await translate()
  expect(shown()).toEqual(
    done('', { how: 'failed', reason: expect.stringContaining('has written no translation') }),
  )
  page.model.setScript([{ tool: 'Write', input: { content: 'Hello' } }])
  await translate()
  // 12 rounds at least, and one more for each begun 1000 tokens of the source: a text as short as
  // this one gets 12 + 1 = 13.
  expect(shown()).toEqual(done('Hello', { how: 'tooManyRounds', count: 13 }))
})

test('the agent reads a file only when the user agrees', async () => {
  const path = join(page.app.home, 'glossary.md')
  await writeFile(path, 'Welt: globe')
  store.setState({ agentMode: true })
  const read = { tool: 'FileRead', input: { file_path: path } }
  page.model.setScript([
    [
      { ...read, input: { file_path: `${path}x` } },
      { ...read, input: { file_path: '//nas/glossary.md' } },
      read,
    ],
    [read],
    [{ tool: 'Write', input: { content: 'Hello globe' } }],
    [{ text: 'TRANSLATION_DONE' }],
  ])
  // Holds for the next question only; after it, `allow` agrees again.
  allow.mockResolvedValueOnce(false)
  await translate()
  // Three paths are tried in the first round, but the user is asked about one. A missing file and
  // a path on another machine are turned down without a question.
  expect(allow.mock.calls).toEqual([[path], [path]])
  expect(lastResults()).toEqual([
    expect.stringContaining('ENOENT'),
    expect.stringContaining('other machines'),
    expect.stringContaining('does not want'),
    'Welt: globe',
    '{"ok":true,"length":11}',
  ])
})
