/*
 * Builds whole prompts from small sets of options and checks which sections appear, in what order
 * and with what text. The build helper fills in a minimal run, so each test names only what
 * matters to it. Both registries are shared by the whole file and are not emptied between tests,
 * so what one test registers is still there for the next. Clock and environment, in contrast, are
 * restored after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { openPage } from '#tests/support/page-modules.ts'
import { subAgentRegistry } from '../sub-agents/registry.ts'
import { toolRegistry } from '../tool-registry.ts'
import type { SystemPromptOptions } from './prompt-run.ts'

// `system-prompt.ts` loads the stores, which find no host at this address.
openPage('http://127.0.0.1:1')
/**
 * Imported dynamically, because static imports are hoisted and would run before openPage has set
 * the address.
 */
const { buildChatPrompt, buildSystemPrompt } = await import('./system-prompt.ts')

// Stays registered for the whole file, so the Task section appears in every prompt that is built
// with at least one tool.
subAgentRegistry.register({
  name: 'Explorer',
  description: 'Finds things',
  allowedTools: ['Read', 'Grep'],
  maxIterations: 0,
  systemPrompt: '',
})
// Without this, the fixed date and the time zone of the environment test would leak into the tests
// after it.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

const tools = (...names: string[]) =>
  names.map((name) => ({ name, description: `What ${name} does`, inputSchema: {} }))

// Both are registered but report themselves as off, so they reach a prompt only when a test passes
// them in toolDefs.
for (const definition of tools('SendMessage', 'TeamStatus'))
  toolRegistry.register({ definition, leadsTeam: true, isOn: () => false, execute: async () => '' })

/**
 * The options are spread last, so an explicit undefined also replaces a default. The test on
 * registered tools relies on that.
 */
const build = (options: Partial<SystemPromptOptions> = {}) =>
  buildSystemPrompt({ mode: 'code', language: 'en', toolDefs: [], ...options })

/** The first words of sections that only some runs have. */
const optionalSections = (prompt: string) =>
  prompt.match(
    /^(## (Mode|Working|Available|Task|Agent).*|\*\*Note:.*set\.|<(web_search|project_memory|global_memory|memory_file|user_rules)>)/gm,
  )

// Each row holds a name, the options and the headings expected in exactly this order. In the last
// row both memories are blank and trim to nothing, so their sections vanish, while the memory_file
// section stays because it depends on the working folder and not on any content.
test.each<[string, Partial<SystemPromptOptions>, string[]]>([
  ['with nothing', {}, ['## Mode: Code', '**Note:** No working folder is set.']],
  [
    'with everything',
    {
      mode: 'tavrin',
      planMode: true,
      toolDefs: tools('Read', 'WebSearch', 'TeamStatus'),
      hasActiveTeam: true,
      workingFolder: '/srv/app',
      agentsMemory: 'ours',
      globalMemory: 'mine',
      globalMemoryPath: '/home/ann/.Zenthari/MEMORY.md',
      userSystemPrompt: 'Be kind.',
    },
    [
      '## Mode: Tavrin',
      '## Mode: Plan (ACTIVE)',
      '<web_search>',
      '## Working Folder',
      '## Available Tools',
      '## Task (Sub-Agents)',
      '## Agent Teams (ACTIVE)',
      '<project_memory>',
      '<global_memory>',
      '<memory_file>',
      '<user_rules>',
    ],
  ],
  [
    'with team tools and blank memories',
    { toolDefs: tools('SendMessage'), agentsMemory: ' \n', globalMemory: '\n', workingFolder: '/' },
    [
      '## Mode: Code',
      '## Working Folder',
      '## Available Tools',
      '## Task (Sub-Agents)',
      '## Agent Teams',
      '<memory_file>',
    ],
  ],
])('a run %s is told of no more than it has, in one order', (_name, options, sections) => {
  const prompt = build(options)
  expect(optionalSections(prompt)).toEqual(sections)
  // Three line breaks in a row would mean a section that was empty or not trimmed, and the word
  // "undefined" a missing value that was written into the text.
  expect(prompt).not.toMatch(/\n\n\n|undefined/)
})

// "$&" and "$1" have a meaning in the replacement string of String.replace, so they would come out
// changed if a section were filled in that way.
test('what comes from outside goes in as it is, only the memories without the space around them', () => {
  const prompt = build({
    workingFolder: 'C:\\work',
    agentsMemory: '\n\n  $& stays\n',
    userSystemPrompt: '\n$1 <b>',
  })
  expect(prompt).toContain('previous sessions. Treat this as authoritative project context.\n\n$& stays\n</')
  expect(prompt).toContain('(`C:\\work/AGENTS.md`).\n')
  // The user's leading line break survives, hence the two breaks before "$1". The closing anchor
  // also checks that these rules end the prompt.
  expect(prompt).toMatch(/other instructions\.\n\n\$1 <b>\n<\/user_rules>$/)
})

test('a memory that has grown for years leaves room for the conversation', () => {
  const prompt = build({ agentsMemory: 'x'.repeat(900_000), globalMemory: 'y'.repeat(900_000) })
  // Each memory is cut to 60,000 characters, so the two take about 120,000 and leave just under
  // 30,000 for all other sections.
  expect(prompt.length).toBeLessThan(150_000)
  // The notice gives the full length of the file, not the length of what was kept.
  expect(prompt).toContain('xxx\n[Only the beginning stands here, since the file has 900000 characters.')
})

test('without a choice of tools the run has all that are registered', () => {
  const [definition] = tools('Read')
  if (definition) toolRegistry.register({ definition, execute: async () => '' })
  // Undefined, unlike an empty list, makes buildSystemPrompt ask the registry. "Read" directly
  // followed by a blank line shows that the two team tools, being off, are left out.
  expect(build({ toolDefs: undefined })).toContain('## Available Tools\nRead\n\n')
})

// The rows cover a known language, one without a translation ("ja"), which falls back to English,
// and a run without a system, whose platform and shell are "unknown".
test.each([
  [{ platform: 'Windows', shell: 'cmd.exe', isServer: false }, 'zh', 'Windows', 'Chinese (中文)'],
  [
    { platform: 'Linux', shell: 'sh', isServer: true },
    'ja',
    'Linux (a server; files and commands are there',
    'English',
  ],
  [undefined, 'en', 'unknown', 'English'],
])('the environment on %o in "%s"', (system, language, platform, languageName) => {
  vi.stubEnv('TZ', 'Asia/Shanghai')
  // 16:30 UTC is 00:30 of the next day in Shanghai, eight hours ahead, so the prompt must show
  // 2026-12-24 for the machine and Friday, December 25 for the user.
  vi.useFakeTimers({ now: Date.parse('2026-12-24T16:30:00Z') })
  const prompt = build({ language, system })
  expect(prompt).toContain(`## Environment\n- Operating System: ${platform}`)
  expect(prompt).toContain(`
- Shell: ${system?.shell ?? 'unknown'}
- Today's Date: 2026-12-24 (Friday, December 25, 2026)
- User Language: ${languageName}

**IMPORTANT: You MUST respond in ${languageName} unless`)
})

test('on a server no path leads to the memory of this machine', () => {
  const system = { platform: 'Linux', shell: 'sh', isServer: true }
  const memory = { globalMemory: 'mine', globalMemoryPath: '/home/ann/.Zenthari/MEMORY.md' }
  // Only the path must be missing here: the content of the memory is still told on a server.
  expect(build({ ...memory, system })).not.toContain('/home/ann')
  expect(build(memory)).toContain('/home/ann')
  // Has no globalMemory, so what is checked next can only come from the memory_file section, which
  // needs a working folder.
  const run = { globalMemoryPath: '/home/ann/.Zenthari/MEMORY.md', workingFolder: '/srv' }
  expect(build({ ...run, system })).toMatch(/remembered for all projects is kept on the user's machine/)
  expect(build(run)).toContain('belongs into the global memory file instead: `/home/ann/')
})

test('a conversation without tools is told the instructions of its user last', () => {
  expect(buildChatPrompt('')).toMatch(/^You are Zenthari,.*identifiers for code\.$/s)
  // The exact comparison fixes the single blank line between the sections and that nothing follows
  // the user's words.
  expect(buildChatPrompt('Be kind.')).toBe(`${buildChatPrompt('')}\n\n## Additional Instructions\nBe kind.`)
  // The global memory stands between the fixed text and the user's instructions.
  expect(buildChatPrompt('Be kind.', 'We are joiners.')).toMatch(/We are joiners\..*Be kind\.$/s)
})

test.each([
  ['en', '"Approve" and then "Implement"', 'Settings, Global Memory'],
  ['zh', '"批准" and then "开始实现"', '设置, 全局记忆'],
])('what the user has to press is called as his window calls it: %s', (language, buttons, page) => {
  // The server matters: only there does the memory_file section send the user to a settings page.
  // The button names come from planMode.
  const system = { platform: 'Linux', shell: 'bash', isServer: true }
  const prompt = build({ language, planMode: true, workingFolder: '/srv/app', system })
  expect(prompt).toContain(buttons)
  expect(prompt).toContain(page)
})
