/*
 * Runs the `download-skills` script on a temporary catalogue, against a local server that stands
 * in for the host of the repositories. The server notes the path of each request, so the test can
 * compare the files on disk with what was asked, and then run the script again to see that
 * finished skills cause no new requests.
 */
import { readdir, readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { listen } from '../../tests/support/listen.ts'
import { makeCatalogue, makeSkill } from './support/catalogue.ts'

test('the texts of skills are fetched from their repositories, once and into their own folders', async () => {
  const asked: string[] = []
  // The keys are compared with the path as it was sent, still encoded, so `C# review` has to stand
  // here as `C%23%20review`.
  const texts: Record<string, string> = {
    '/tidytables/agent-skills/master/skills/C%23%20review/SKILL.md': '# Review C# code',
    '/tidytables/agent-skills/main/old-form.md': '# Written long ago',
    '/tidytables/agent-skills/main/too-short/SKILL.md': 'Soon',
  }
  await using stack = new AsyncDisposableStack()
  const host = await listen(
    createServer(({ url = '' }, answer) => {
      asked.push(url)
      answer.writeHead(texts[url] ? 200 : 404).end(texts[url])
    }),
  )
  stack.defer(() => host.close())
  const names = ['C# review', 'old-form', 'too-short', '../../outside', 'not-among-the-first']
  const catalogue = await makeCatalogue(names.map((name) => makeSkill(name)))
  stack.defer(() => catalogue.remove())

  // Four of the five names are taken: the first two succeed, `too-short` and `../../outside` fail,
  // and the fifth is not counted.
  const settings = { RAW_HOST: host.address, TOP_N: '4' }
  const report = await catalogue.run('download-skills', settings)
  expect(report).toContain('4 of 4: 2 there, 2 failed')
  expect(report).toContain('tidytables/agent-skills/too-short\n  tidytables/agent-skills/../../outside')
  const home = join(catalogue.folder, 'tidytables/agent-skills')
  expect((await readdir(home, { recursive: true })).toSorted()).toEqual([
    'C# review',
    'C# review/SKILL.md',
    'C# review/skill.json',
    'old-form',
    'old-form/old-form.md',
    'old-form/skill.json',
  ])
  expect(JSON.parse(await readFile(join(home, 'C# review/skill.json'), 'utf8'))).toEqual({
    ...makeSkill('C# review'),
    source_path: 'skills/C# review/SKILL.md',
  })

  // Forgets the requests of the first run. The failed `too-short` may be asked for again, so it is
  // filtered out below.
  asked.length = 0
  await catalogue.run('download-skills', settings)
  expect(asked.filter((path) => !path.includes('too-short'))).toEqual([])
})
