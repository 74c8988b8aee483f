/** What holds for all skills that come with the application. */
import { execFile } from 'node:child_process'
import { access, readdir, readFile, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { promisify } from 'node:util'
import { describe, expect, test } from 'vitest'
import { putFolderAside, removeAside } from '#main/skills/put-aside.ts'
import { scan } from '#main/skills/scan.ts'
import { builtInSkills } from '#renderer/locales/en/layout/built-in-skills.ts'
import { builtInSkills as inChinese } from '#renderer/locales/zh/layout/built-in-skills.ts'
import { folder, names, SKILLS, text, use } from './use-skills.ts'

// head closes the pipe after one line while the table of 100 pictures still has more to come. The
// shell reports the exit status of head, so a script that broke at the closed pipe would show only
// on stderr, which therefore has to stay empty.
test('a script works to its end for whoever reads only the beginning of what it prints', async () => {
  await Promise.all(Array.from({ length: 100 }, (_, index) => writeFile(join(folder, `${index}.jpg`), '')))
  const command = `"${process.execPath}" "${join(SKILLS, 'pictures/scripts/info.mjs')}" . | head -1`
  const { stdout, stderr } = await promisify(execFile)('sh', ['-c', command], { cwd: folder })
  expect([stdout, stderr]).toEqual([expect.stringMatching(/^\| File .*\n$/), ''])
})

test('no script writes over a file unasked, and each says in a sentence what to do', async () => {
  await writeFile(join(folder, 'a.md'), 'new')
  await writeFile(join(folder, 'a.docx'), 'old')
  const refusals = [
    [['a.md', '--out', 'a.docx'], /a\.docx exists already\. Choose another name/],
    // On Windows, the error names the whole path.
    [['b.md', '--out', 'b.docx'], /There is no file (.*\\)?b\.md/],
    [['a.md'], /Say where the result goes/],
    [['a.md', 'b.md', '--out', 'b.docx'], /too much was named: "b\.md"/],
  ] as const
  for (const [args, sentence] of refusals) {
    await expect(use(['word-documents/create.mjs', ...args])).rejects.toMatchObject({
      stderr: expect.stringMatching(sentence),
    })
  }
  expect(await text('a.docx')).toBe('old')
})

describe('the folders', async () => {
  // Read while the tests are collected, so the texts are there before the first test runs.
  const texts = new Map(
    await Promise.all(
      names.map(async (name) => [name, await readFile(join(SKILLS, name, 'SKILL.md'), 'utf8')] as const),
    ),
  )

  test.each(names)('%s names itself, and its text and its scripts belong together', async (name) => {
    const text = texts.get(name) ?? ''
    // The front matter must hold name and then description, one line each and nothing else. In any
    // other form the match is null, ownName is undefined and the next check fails.
    const [, ownName, description = ''] = text.match(/^---\nname: (.+)\ndescription: (.+)\n---\n/) ?? []
    expect(ownName).toBe(name)
    expect(description.length).toBeLessThanOrEqual(200)
    const files = await readdir(join(SKILLS, name), { recursive: true, withFileTypes: true })
    // Takes only what lies directly in a folder named scripts; files beside or below it need no
    // mention.
    const scripts = files.filter((file) => file.isFile() && basename(file.parentPath) === 'scripts')
    // A script counts as a command when one of its lines begins with run and a bracket.
    const isCommand = async (file: string) =>
      /^run\(/m.test(await readFile(join(SKILLS, name, 'scripts', file), 'utf8'))
    const commands = []
    for (const { name: file } of scripts) if (await isCommand(file)) commands.push(`scripts/${file}`)
    const mentioned = [...new Set(text.match(/scripts\/[\w/-]+\.mjs/g))]
    // Goes one way: each command must be mentioned, but what is mentioned need not be a command.
    // It only has to exist, or access rejects.
    expect(mentioned).toEqual(expect.arrayContaining(commands))
    await Promise.all(mentioned.map((script) => access(join(SKILLS, name, script))))
  })

  // Skills from the catalogue go through the same review as those of strangers.
  test.each(names)('the review before an install finds nothing dangerous in %s', async (name) => {
    // Nothing aborts this signal; it is there because both functions take one.
    const { signal } = new AbortController()
    const copy = await putFolderAside(join(SKILLS, name), signal)
    const { risks } = await scan(copy, signal).finally(() => removeAside(copy))
    expect(risks.filter(({ severity }) => severity === 'danger')).toEqual([])
  })

  // Each skill is installed by itself, so it cannot use the scripts of another one.
  test.each(names)('%s has every script that its own import', async (name) => {
    const files = await readdir(join(SKILLS, name), { recursive: true, withFileTypes: true })
    for (const { name: file, parentPath } of files.filter((file) => file.name.endsWith('.mjs'))) {
      const text = await readFile(join(parentPath, file), 'utf8')
      // Takes relative paths only, so packages and node: modules are passed over. A path counts
      // from the folder of the importing file: '../a.mjs' in scripts is looked for one folder up.
      for (const [, path = ''] of text.matchAll(/(?:from|import|import\()\s*['"](\.[^'"]+)/g))
        await access(join(parentPath, path))
    }
  })

  test('the catalogue and the texts of the window have them all as they describe themselves', async () => {
    // The path counts from the working directory, so the tests have to be started at the root of
    // the project.
    const { skills } = JSON.parse(await readFile('resources/skills-market/skills.json', 'utf8'))
    const listed = skills.map(({ name, description }: Record<string, string>) => `${name}: ${description}`)
    const described = [...texts].map(([name, text]) => `${name}: ${text.match(/^description: (.+)$/m)?.[1]}`)
    // Sorting leaves the order free, while a missing, additional or differing entry on either side
    // still fails.
    expect(listed.toSorted()).toEqual(described.toSorted())
    const shown = Object.entries(builtInSkills).map(([name, description]) => `${name}: ${description}`)
    expect(shown.toSorted()).toEqual(described.toSorted())
    const found = skills.map(({ name, description_zh }: Record<string, string>) => [name, description_zh])
    expect(Object.fromEntries(found)).toEqual(inChinese)
  })
})
