/** Tables of text files and workbooks beside the conversation. */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { openPreview } from '../support/open-preview.ts'
import { makeWorkbook, readParts } from '../support/workbook.ts'

let work: AgentWindow
beforeAll(async () => {
  work = await openAgentWindow()
})
afterAll(() => work.close())

const inFolder = (name: string) => join(work.folder, name)
const panel = () => work.page.locator('.preview-content')
const button = (name: string) => panel().getByRole('button', { name, exact: true })
const cell = (row: number, column: number) => panel().locator(`[data-row="${row}"] [data-column="${column}"]`)

async function open(name: string, content: string | Buffer) {
  await writeFile(inFolder(name), content)
  await openPreview(work, name)
  await cell(0, 0).waitFor()
}

async function type(row: number, column: number, text: string, key = 'Enter') {
  await cell(row, column).dblclick()
  await panel().locator('textarea').fill(text)
  if (key) await work.page.keyboard.press(key)
}

test('a CSV file is edited cell by cell, and taken back step by step', async () => {
  await open('prices.csv', '"Name" ;x,Price\r\n\r\nTea,"3"\r\nCake,4\r\n')
  await type(1, 1, '3,50')
  await type(2, 0, 'not this', 'Escape')
  await button('Add row').click()
  await type(3, 0, 'Pie', 'Tab')
  await panel().getByText('4×2').waitFor()
  await panel().getByText('modified').waitFor()
  await button('Undo').click()
  await button('Undo').click()
  await panel().getByText('3×2').waitFor()
  await button('Redo').click()
  await button('Redo').click()
  await cell(2, 0).hover()
  await button('Delete row 3').click()
  await button('Save').click()
  await button('Save').waitFor({ state: 'detached' })
  expect(await readFile(inFolder('prices.csv'), 'utf8')).toBe('"Name" ;x,Price\r\n\r\nTea,"3,50"\r\nPie,\r\n')

  // After a change by another program, nothing can be undone.
  await writeFile(inFolder('prices.csv'), 'a,b,c')
  await panel().getByText('1×3').waitFor()
  await panel().getByRole('button', { name: 'Undo', disabled: true }).waitFor()
})

test('a CSV from another country keeps its semicolons and its encoding', async () => {
  await open('preise.csv', Buffer.from('Name;Preis\r\nKäse;3,50\r\n"zwei\r\nZeilen";1\r\n', 'latin1'))
  await cell(1, 0).getByText('Käse', { exact: true }).waitFor()
  // What still stands in the field of a cell is saved with the rest.
  await type(2, 0, 'drei\nZeilen')
  await type(1, 1, '4,20', 'Control+s')
  const changed = 'Name;Preis\r\nKäse;4,20\r\n"drei\r\nZeilen";1\r\n'
  await expect.poll(() => readFile(inFolder('preise.csv'), 'latin1')).toBe(changed)
})

test('what is typed belongs to its row, also when another program moves or deletes it meanwhile', async () => {
  await open('stock.csv', 'name,count\ntea,2\ncake,4\n')
  await type(1, 1, '3', '')
  await writeFile(inFolder('stock.csv'), 'name,count\npie,8\ntea,2\ncake,4\n')
  await panel().getByText('4×2').waitFor()
  await work.page.keyboard.press('Control+s')
  const changed = 'name,count\npie,8\ntea,3\ncake,4\n'
  await expect.poll(() => readFile(inFolder('stock.csv'), 'utf8')).toBe(changed)

  await type(2, 1, '5 boxes', '')
  await writeFile(inFolder('stock.csv'), 'name,count\npie,8\ncake,4\n')
  await panel().getByText('3×2').waitFor()
  await work.page.keyboard.press('Enter')
  await work.page.getByText('5 boxes').waitFor()
  await cell(2, 1).getByText('4', { exact: true }).waitFor()
  expect(await panel().getByText('modified').count()).toBe(0)
})

test('a workbook keeps the edits of each sheet until they are saved', async () => {
  await open('sales.xlsx', await makeWorkbook())
  await type(1, 1, '99', '')
  // The names of the sheets can be read also in a narrow window, where the tabs of other panels are icons alone.
  await work.page.setViewportSize({ width: 900, height: 800 })
  const name = await panel().getByText('Sales', { exact: true }).boundingBox()
  expect(name?.width).toBeGreaterThan(20)
  await work.page.setViewportSize({ width: 1280, height: 800 })
  // Choosing another sheet stores the edited cell in the sheet to which it belongs.
  await panel().getByRole('tab', { name: '2024' }).click()
  await cell(0, 2).getByText('TRUE').waitFor()
  await type(0, 0, 'text')
  await panel().getByRole('tab', { name: 'Sales' }).click()
  await cell(1, 1).getByText('99.00').waitFor()

  await button('Close').click()
  await work.page.getByRole('dialog').waitFor()
  await work.page.keyboard.press('Escape')
  await button('Save').click()
  await panel().getByText('modified').waitFor({ state: 'detached' })
  const saved = await readParts(await readFile(inFolder('sales.xlsx')))
  expect(saved['xl/worksheets/sheet1.xml']).toContain('<c r="B2" s="2"><v>99</v></c>')
  expect(saved['xl/worksheets/sheet2.xml']).toContain('<c r="B3" t="inlineStr">')
  // What depends on the change is calculated with it, and shown.
  await cell(4, 2).getByText('298').waitFor()

  // Another program changes the file while the user looks at the second sheet.
  await panel().getByRole('tab', { name: '2024' }).click()
  await writeFile(inFolder('sales.xlsx'), await makeWorkbook())
  await cell(0, 0).getByText('30').waitFor()

  await writeFile(inFolder('sales.xlsx'), 'PK, and no archive')
  await panel().getByRole('alert').waitFor()
})

test('a row that is deleted while the workbook is read again is the one that its user has seen', async () => {
  const { page } = work
  const makeList = (...names: string[]) => {
    const rows = names.map((name) => `<row><c t="inlineStr"><is><t>${name}</t></is></c></row>`)
    const space = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
    const sheet = `<worksheet xmlns="${space}"><sheetData>${rows.join('')}</sheetData></worksheet>`
    return makeWorkbook({ 'xl/worksheets/sheet1.xml': sheet })
  }
  await open('list.xlsx', await makeList('tea', 'cake', 'pie'))
  const isSlow = Promise.withResolvers<void>()
  await page.route(/list\.xlsx/, async (route) => {
    await isSlow.promise
    await route.continue()
  })
  const reading = page.waitForRequest(/list\.xlsx/)
  await writeFile(inFolder('list.xlsx'), await makeList('milk', 'tea', 'cake', 'pie'))
  await reading
  await cell(1, 0).hover()
  await button('Delete row 2').click()
  isSlow.resolve()
  await panel().getByText('3×1').waitFor()
  await panel().getByText('modified').waitFor()
  expect(await panel().locator('[data-row] [data-column="0"]').allTextContents()).toEqual([
    'milk',
    'tea',
    'pie',
  ])
  await button('Save').click()
  await panel().getByText('modified').waitFor({ state: 'detached' })
})

test('a table is read and changed by keyboard alone', async () => {
  const { keyboard } = work.page
  const rows = Array.from({ length: 5000 }, (_, n) => `a${n},b${n},c${n}`)
  await open('keys.csv', rows.join('\n'))
  const grid = panel().getByRole('grid')
  const current = () =>
    grid.evaluate((table) => {
      const cell = document.getElementById(table.getAttribute('aria-activedescendant') ?? '')
      return document.activeElement === table && (cell?.textContent || cell?.getAttribute('aria-label'))
    })
  await grid.evaluate((table) => table.parentElement?.scrollTo(0, 50_000))
  await button('Search').focus()
  await keyboard.press('Tab')
  await expect.poll(current).toBe('a0')

  for (const [key, cell] of [
    ['ArrowUp', 'a0'],
    ['ArrowDown', 'a1'],
    ['End', 'c1'],
    ['Control+End', 'c4999'],
    ['ArrowDown', 'c4999'],
    ['ArrowRight', 'Delete row 5000'],
    ['Enter', 'Delete row 4999'],
    ['ArrowLeft', 'c4998'],
    ['Home', 'a4998'],
    ['Control+Home', 'a0'],
    // Typing replaces the cell's text, and Tab and Enter lead to the next cell.
    ['x', undefined],
    ['y', undefined],
    ['Tab', 'b0'],
    ['Enter', undefined],
    ['End', undefined],
    ['!', undefined],
    ['Enter', 'b1'],
    ['F2', undefined],
    ['z', undefined],
    ['Escape', 'b1'],
    ['Shift+Tab', undefined],
  ] as const) {
    await keyboard.press(key)
    if (cell) await expect.poll(current, { message: key }).toBe(cell)
  }
  await button('Search').and(work.page.locator(':focus')).waitFor()

  await keyboard.press('Tab')
  await keyboard.press('PageDown')
  await expect.poll(async () => Number(String(await current()).slice(1))).toBeGreaterThan(10)
  const cell = await current()
  await panel()
    .getByRole('row', { name: String(cell) })
    .getByRole('gridcell', { name: String(cell) })
    .waitFor()
  await keyboard.press('Control+s')
  await panel().getByText('modified').waitFor({ state: 'detached' })
  expect(await readFile(inFolder('keys.csv'), 'utf8')).toBe(
    ['xy,b0!,c0', ...rows.slice(1, -1)].join('\n').concat('\n'),
  )
})

test('of a hundred thousand rows only those in sight are drawn', async () => {
  const row = (n: number) => `${n},"Customer, ${n}",2024-01-01,${n * 1.5},a somewhat longer remark,x,y,z\n`
  await open('large.csv', Array.from({ length: 100_000 }, (_, n) => row(n)).join(''))
  await panel().getByText('100000×8').waitFor()
  const grid = panel().locator('.sheet-grid')
  await cell(3, 1).dblclick()
  await panel().locator('textarea').fill('still here')
  await grid.evaluate((element) => element.scrollTo(0, element.scrollHeight))
  await panel().getByText('Customer, 99999').waitFor()
  expect(await grid.locator('[data-row]').count()).toBeLessThan(60)
  // Text that is being typed is not lost when its row scrolls out of sight.
  await panel().locator('textarea').press('Enter')
  await grid.evaluate((element) => element.scrollTo(0, 0))
  await cell(3, 1).getByText('still here').waitFor()
})
