/*
 * Tests the catalogue's addresses without a browser: lists, downloads, statistics and the limits
 * on what a path may reach. The shared catalogue holds ten thousand made-up skills and one with an
 * odd name, and it is indexed once, when it is made. Tests then write skill files into its folder,
 * which a download reads, without running the index script again. Tests that count downloads or
 * need the application's own skills start further sites and close them themselves.
 */
import { symlink } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { SkillIndex, SkillPage } from '../src/lib/catalogue.ts'
import { type Catalogue, makeCatalogue, makeSkill, manySkills } from './support/catalogue.ts'
import { type Site, startSite } from './support/site.ts'

let catalogue: Catalogue
let site: Site
/** A skill's name with characters that have a special meaning in addresses. */
const ODD_NAME = '100% C#? 表格'

beforeAll(async () => {
  catalogue = await makeCatalogue([...manySkills(), makeSkill(ODD_NAME)])
  site = await startSite({ CATALOGUE_FOLDER: catalogue.folder })
})
afterAll(async () => {
  await site.close()
  await catalogue.remove()
})

const ask = (path: string) => fetch(site.address + path)
const list = async (search: string): Promise<SkillPage> => (await ask(`/api/skills?${search}`)).json()
/**
 * Each part is encoded by itself, so a slash within a part becomes `%2F` and doesn't split it in
 * two.
 */
const download = (...place: string[]) =>
  ask(`/api/skills/download/${place.map(encodeURIComponent).join('/')}`)

// The totals follow from `manySkills`: `skill-999` matches itself and 9990 to 9999, which makes
// 11, and `owner-1` has places 1582 to 2236, which makes 655. Pages that are not numbers or lie
// before the first become page 1, fractions are cut off, and a page past the end becomes the last
// one. Names are matched in any case, owners only as written.
test.each([
  ['the whole catalogue', '', 1, 10_001, 'Skill-1'],
  ['a later page', 'page=100', 100, 10_001, 'Skill-9901'],
  ['a page that is no number', 'page=x', 1, 10_001, 'Skill-1'],
  ['a page before the first', 'page=-3', 1, 10_001, 'Skill-1'],
  ['half a page', 'page=2.9', 2, 10_001, 'Skill-101'],
  ['a name in other letters', 'q=sKILL-999', 1, 11, 'Skill-999'],
  ['an owner', 'owner=owner-1', 1, 655, 'Skill-1583'],
  ['an owner in other letters', 'owner=Owner-1', 1, 0, undefined],
  ['both', 'owner=owner-1&q=skill-2000', 1, 1, 'Skill-2000'],
  ['a page past the last one that fits', 'page=50&q=skill-999', 1, 11, 'Skill-999'],
])('%s is found', async (_name, search, page, total, first) => {
  const found = await list(search)
  // With no matches there are 0 pages in total, yet the page given back is still 1.
  expect(found).toMatchObject({ page, total, pageSize: 100, totalPages: Math.ceil(total / 100) })
  expect(found.skills[0]?.name).toBe(first)
})

test('every answer is there at once', async () => {
  // Gives the same id as the first skill of `manySkills`. Its file must exist, or the download
  // below would answer 404.
  const skill = makeSkill('Skill-1', { owner: 'owner-0' })
  await catalogue.write(`${skill.id}/SKILL.md`, 'Review changed queries.')
  const paths = [
    '/skills',
    '/skills?q=99',
    '/api/skills?page=9',
    '/api/skills?q=99',
    `/api/skills/download/${skill.id}`,
  ]
  for (const path of [...paths, '/api/skills/stats']) {
    // A slow answer is measured again, since the machine may do other things at the same time.
    await expect.poll(() => measure(path), { message: path }).toBeLessThan(100)
  }
})

/**
 * The time includes reading the whole body, not just the arrival of the headers.
 */
async function measure(path: string) {
  const started = performance.now()
  const answer = await ask(path)
  await answer.text()
  expect(answer.status, path).toBe(200)
  return performance.now() - started
}

test('a skill arrives with all that is text, and says what is missing', async () => {
  const name = ODD_NAME
  const home = `tidytables/agent-skills/${name}`
  // A folder with nothing but `skill.json` does not count as a skill; the answer changes once
  // `SKILL.md` is there.
  await catalogue.write(`${home}/skill.json`, '{}')
  expect(await (await download('tidytables', 'agent-skills', name)).json()).toEqual({
    error: 'Skill not found',
    hint: `Could not find skill "${name}" in tidytables/agent-skills. The skill directory may not exist.`,
  })

  await catalogue.write(`${home}/SKILL.md`, '整理表格')
  // Exactly 512,000 bytes are still included, and one byte more is too large. The letter `x` takes
  // one byte, so length and size agree.
  await catalogue.write(`${home}/scripts/sort.mjs`, 'x'.repeat(512_000))
  await catalogue.write(`${home}/scripts/large.mjs`, 'x'.repeat(512_001))
  // This file appears neither among the files nor among the skipped ones, so `skill.json` is left
  // out silently in subfolders, too.
  await catalogue.write(`${home}/scripts/skill.json`, '{}')
  await catalogue.write(`${home}/logo.png`, Uint8Array.of(0x89, 0x50, 0x4e, 0x47))
  // A link is not followed but reported as skipped, even though it leads to a text file.
  await symlink('/etc/hostname', join(catalogue.folder, home, 'link.txt'))

  const answer = await download('tidytables', 'agent-skills', name)
  expect(answer.headers.get('Cache-Control')).toBe('public, max-age=3600')
  const { files, skipped, ...facts } = await answer.json()
  // Compared as maps, because the order of the files doesn't matter.
  expect(new Map(files.map(({ path, content }: Record<string, string>) => [path, content]))).toEqual(
    new Map([
      ['SKILL.md', '整理表格'],
      ['scripts/sort.mjs', 'x'.repeat(512_000)],
    ]),
  )
  expect(skipped.toSorted()).toEqual(['link.txt', 'logo.png', 'scripts/large.mjs'])
  expect(facts).toMatchObject({ id: home, name, github: 'https://github.com/tidytables/agent-skills' })
  // `facts.url` is the address of a page that shows the skill.
  const page = await (await ask(new URL(facts.url, site.address).pathname)).text()
  expect(page).toMatch(/<title>100% C#\? 表格 · Zenthari<.*<section[^>]* aria-label="100% C#\? 表格"/)
})

test('no path leads out of the folder of a skill', async () => {
  await catalogue.write('safe/skills/real/SKILL.md', 'There.')
  await symlink('/etc', join(catalogue.folder, 'safe/skills/linked'))
  // This link stays within the catalogue and leads to a folder with a real skill, but it must be
  // refused as well.
  await symlink(join(catalogue.folder, 'safe'), join(catalogue.folder, 'other'))
  // Shows that the skill can be had by its plain path; without this, the 404 answers below would
  // prove nothing. Several of those places would lead to the same folder if their parts were
  // simply joined.
  expect((await download('safe', 'skills', 'real')).status).toBe(200)
  for (const place of [
    ['safe', 'skills', '../../safe/skills/real'],
    ['safe', 'skills/real', ''],
    ['safe/skills', '.', 'real'],
    ['safe', 'skills', 'linked'],
    ['other', 'skills', 'real'],
    ['safe', 'skills', 'real\0'],
    ['safe', 'skills', '..\\skills\\real'],
  ]) {
    expect((await download(...place)).status, place.join(' ')).toBe(404)
  }
  // The slashes after the dots are encoded, since `fetch` resolves plain `..` parts itself before
  // it sends the address.
  for (const path of ['..%2f..%2f..%2f/etc/passwd', 'safe/%2e%2e%2fsafe/skills']) {
    expect((await ask(`/api/skills/download/${path}`)).status, path).toBe(404)
  }
})

test('a thousand downloads at once are all counted, and stay so when the server is replaced', async () => {
  const counted = await startSite({ CATALOGUE_FOLDER: catalogue.folder })
  // Both later sites get the data folder of the first one, so the three count in the same place.
  const again = { CATALOGUE_FOLDER: catalogue.folder, DATA_FOLDER: counted.dataFolder }
  const beside = await startSite(again)
  try {
    for (const owner of ['opsbench', 'clearpage'])
      await catalogue.write(`${owner}/tools/logs/SKILL.md`, 'Read logs.')
    // Every fourth download goes to `clearpage`, which gives 250, and the other 750 go to
    // `opsbench`.
    const places = Array.from({ length: 1000 }, (_, place) => (place % 4 ? 'opsbench' : 'clearpage'))
    const statuses = await Promise.all(
      places.map(async (owner, place) => {
        // Odd places ask one server and even ones the other. `opsbench` is thus counted by both at
        // once, 500 times by `counted` and 250 times by `beside`, and a count overwritten by the
        // other server would show in the total.
        const { address } = place % 2 ? counted : beside
        const answer = await fetch(`${address}/api/skills/download/${owner}/tools/logs`)
        await answer.text()
        return answer.status
      }),
    )
    expect(new Set(statuses)).toEqual(new Set([200]))
  } finally {
    await beside.close()
  }
  // Started after the downloads, so it can know their number only from the shared data folder. The
  // skill with more downloads must come first.
  const next = await startSite(again)
  try {
    expect(await (await fetch(`${next.address}/api/skills/stats`)).json()).toMatchObject({
      downloads: [
        { skillId: 'opsbench/tools/logs', skillName: 'logs', category: 'tools', downloadCount: 750 },
        { skillId: 'clearpage/tools/logs', skillName: 'logs', category: 'tools', downloadCount: 250 },
      ],
      categoryStats: [{ category: 'tools', totalDownloads: 1000, skillCount: 2 }],
      totalDownloads: 1000,
    })
  } finally {
    await next.close()
    await counted.close()
  }
})

test('the site offers the skills that come with the application, with every file of them', async () => {
  // Without `CATALOGUE_FOLDER` among its settings, unlike the site that the other tests share.
  const own = await startSite()
  try {
    const read = async (path: string) => (await fetch(own.address + path)).json()
    const { total, owners }: SkillIndex = await read('/skills/index.json')
    const { skills }: SkillPage = await read('/api/skills')
    expect((await read('/api/skills?q=EXCEL')).skills).toContainEqual(
      expect.objectContaining({ name: 'spreadsheets' }),
    )
    // The first page must hold as many skills as the index counts, which works while they fit on
    // one page of 100.
    expect([skills.length, owners]).toEqual([total, [{ name: 'zenthari', count: total }]])
    for (const skill of skills) {
      // These ids have two parts, while a download address takes three, so `skills` is put in
      // after the first slash: `zenthari/spreadsheets` becomes `zenthari/skills/spreadsheets`.
      const { files, skipped, github } = await read(
        `/api/skills/download/${skill.id.replace('/', '/skills/')}`,
      )
      expect(
        files.map(({ path }: { path: string }) => path),
        skill.name,
      ).toContain('SKILL.md')
      expect([skipped, github]).toEqual([[], ''])
    }
  } finally {
    await own.close()
  }
})
