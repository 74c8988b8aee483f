/**
 * The skills that come with the application, used as their texts tell an agent to. What they make is read by other
 * programs than their own.
 */
import { execFile } from 'node:child_process'
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { promisify } from 'node:util'
import { read, utils } from '@e965/xlsx'
import mammoth from 'mammoth'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'

const SKILLS = 'resources/skills'
let folder: string

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'skills of 李 '))
})
afterEach(() => rm(folder, { recursive: true, force: true }))

interface Case {
  name: string
  files: Record<string, string>
  /** Each as an agent would type it, without the program. */
  commands: string[][]
  look: () => Promise<unknown>
  expected: unknown
}

const bytes = (name: string) => readFile(join(folder, name))
const text = (name: string) => readFile(join(folder, name), 'utf8')
const wordText = async (name: string) =>
  (await mammoth.extractRawText({ buffer: await bytes(name) })).value.split(/\n+/).filter(Boolean)
const wordHtml = async (name: string) => (await mammoth.convertToHtml({ buffer: await bytes(name) })).value
const sheet = async (name: string, place = 0) => {
  const book = read(await bytes(name))
  return utils.sheet_to_json(book.Sheets[book.SheetNames[place] ?? ''] ?? {}, { header: 1, raw: false })
}

const LETTER =
  '# Offer\n\nDear {{name}},\n\nthe price is **{{price}} euros**, due *within 14 days*.\n\n1. Desk\n2. Lamp\n'

const CASES: Case[] = [
  {
    name: 'a text becomes a Word document with its headings, lists, tables and links',
    files: {
      'a.md':
        '# Report\n\nSee [this](https://example.com).\n\n## Costs\n\n- one\n  - two\n\n|a|b|\n|-|-:|\n|1|2|\n',
    },
    commands: [['word-documents/create.mjs', 'a.md', '--out', 'a.docx', '--contents']],
    look: () => wordHtml('a.docx'),
    expected: expect.stringMatching(
      /^<p>Report<\/p>.*<a href="https:\/\/example.com">this<\/a>.*<h1>Costs<\/h1><ul><li>one<ul><li>two<\/li><\/ul><\/li><\/ul><table>.*<strong>a<\/strong>/,
    ),
  },
  {
    name: 'a form is filled in, also where its looks change within a word, and reviewed with tracked changes',
    files: {
      'a.md': LETTER,
      'new.json': '{ "{{name}}": "Ms Lee & Sons", "is {{price}}": "is 1,200" }',
      'notes.json': '[{ "text": "within 14 days", "change": "within 30 days", "comment": "Too short" }]',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'form.docx'],
      ['word-documents/texts.mjs', 'replace', 'form.docx', 'new.json', '--out', 'filled.docx'],
      ['word-documents/review.mjs', 'filled.docx', 'notes.json', '--out', 'reviewed.docx'],
      ['word-documents/read.mjs', 'reviewed.docx', '--changes', '--out', 'read.md'],
    ],
    look: async () => [await wordText('reviewed.docx'), await text('read.md')],
    expected: [
      ['Offer', 'Dear Ms Lee & Sons,', 'the price is 1,200 euros, due within 30 days.', 'Desk', 'Lamp'],
      expect.stringContaining('{-*within 14 days*-}{+*within 30 days*+}[^1]'),
    ],
  },
  {
    name: 'rows are added to a table: its total, its formulas and those of other sheets follow',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          {
            name: 'Costs',
            columns: ['Item', 'Count', { title: 'Sum', formula: '=B{row}*2.5', total: 'sum' }],
            rows: [
              ['Paper', 3],
              ['=1+1', 1],
            ],
            chart: { values: 'C' },
          },
          { name: 'Sum', rows: [['All', '=Costs!C4', '=IF(B1>10,"much","little")']] },
        ],
      }),
      'changes.json': '{ "append": { "Costs": [["Lamp", 2]] }, "cells": { "Costs": { "B2": 4 } } }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['spreadsheets/edit.mjs', 'a.xlsx', 'changes.json', '--out', 'b.xlsx'],
    ],
    look: async () => [await sheet('b.xlsx'), await sheet('b.xlsx', 1)],
    expected: [
      [
        ['Item', 'Count', 'Sum'],
        ['Paper', '4', '10'],
        ['2', '1', '2.5'],
        ['Lamp', '2', '5'],
        ['Total', undefined, '17.5'],
      ],
      [['All', '17.5', 'much']],
    ],
  },
  {
    name: 'a CSV file from elsewhere becomes a workbook: codes keep their zeros, and nothing in it is a formula',
    files: { 'a.csv': 'code;name;price\r\n0123;"=1+1";1,200.5\r\n0456;"a ""b"";\nc";3\r\n' },
    commands: [
      ['spreadsheets/create.mjs', 'a.csv', '--out', 'a.xlsx'],
      ['spreadsheets/read.mjs', 'a.xlsx', '--out', 'b.csv'],
    ],
    look: async () => [await sheet('a.xlsx'), await text('b.csv')],
    expected: [
      [
        ['code', 'name', 'price'],
        ['0123', '=1+1', '1200.5'],
        ['0456', 'a "b";\nc', '3'],
      ],
      '\uFEFFcode,name,price\r\n0123,=1+1,1200.5\r\n0456,"a ""b"";\nc",3\r\n',
    ],
  },
]

test.each(CASES)('$name', async ({ files, commands, look, expected }) => {
  await Promise.all(Object.entries(files).map(([name, content]) => writeFile(join(folder, name), content)))
  for (const command of commands) await use(command)
  expect(await look()).toEqual(expected)
})

async function use([script = '', ...args]: string[]): Promise<string> {
  const path = join(process.cwd(), SKILLS, script.replace('/', '/scripts/'))
  const { stdout } = await promisify(execFile)(process.execPath, [path, ...args], { cwd: folder })
  return stdout
}

test('no script writes over a file unasked, and each says in a sentence what to do', async () => {
  await writeFile(join(folder, 'a.md'), 'new')
  await writeFile(join(folder, 'a.docx'), 'old')
  const refusals = [
    [['a.md', '--out', 'a.docx'], /a\.docx exists already\. Choose another name/],
    [['b.md', '--out', 'b.docx'], /There is no file b\.md/],
    [['a.md'], /Say where the result goes/],
  ] as const
  for (const [args, sentence] of refusals) {
    await expect(use(['word-documents/create.mjs', ...args])).rejects.toMatchObject({
      stderr: expect.stringMatching(sentence),
    })
  }
  expect(await text('a.docx')).toBe('old')
})

describe('the folders', async () => {
  const names = await readdir(SKILLS)
  const texts = new Map(
    await Promise.all(
      names.map(async (name) => [name, await readFile(join(SKILLS, name, 'SKILL.md'), 'utf8')] as const),
    ),
  )

  test.each(names)('%s names itself, and its text and its scripts belong together', async (name) => {
    const text = texts.get(name) ?? ''
    const [, ownName, description = ''] = text.match(/^---\nname: (.+)\ndescription: (.+)\n---\n/) ?? []
    expect(ownName).toBe(name)
    expect(description.length).toBeLessThanOrEqual(200)
    const files = await readdir(join(SKILLS, name), { recursive: true, withFileTypes: true })
    const scripts = files.filter((file) => file.isFile() && basename(file.parentPath) === 'scripts')
    const isCommand = async (file: string) =>
      /^run\(/m.test(await readFile(join(SKILLS, name, 'scripts', file), 'utf8'))
    const commands = []
    for (const { name: file } of scripts) if (await isCommand(file)) commands.push(`scripts/${file}`)
    expect([...new Set(text.match(/scripts\/[\w-]+\.mjs/g))].toSorted()).toEqual(commands.toSorted())
  })

  // Each is installed and published by itself, so that what several need is in each of them.
  test('what several skills share is the same in all of them', async () => {
    const copies = new Map<string, Set<string>>()
    for (const name of names) {
      const shared = join(SKILLS, name, 'scripts', 'shared')
      for (const file of await readdir(shared).catch(() => [])) {
        copies.set(file, (copies.get(file) ?? new Set()).add(await readFile(join(shared, file), 'utf8')))
      }
    }
    expect([...copies].filter(([, different]) => different.size > 1).map(([file]) => file)).toEqual([])
  })

  test('the catalogue lists them all as they describe themselves', async () => {
    const { skills } = JSON.parse(await readFile('resources/skills-market/skills.json', 'utf8'))
    const listed = skills.map(({ name, description }: Record<string, string>) => `${name}: ${description}`)
    const described = [...texts].map(([name, text]) => `${name}: ${text.match(/^description: (.+)$/m)?.[1]}`)
    expect(listed.toSorted()).toEqual(described.toSorted())
  })
})
