/** Changes cells, adds rows and sheets to an Excel workbook; everything else in it stays. */
import { resolve } from 'node:path'
import { needOutput, Refusal, readJson, refuseToReplace, run, writeResult } from './shared/command-line.mjs'
import { openOffice } from './shared/office-file.mjs'
import { renameTableColumns } from './shared/table-heads.mjs'
import { few, tellResults } from './tell-results.mjs'
import { createWriter } from './workbook-writer.mjs'

const USAGE = `Usage: node edit.mjs FILE.xlsx CHANGES.json --out CHANGED.xlsx
  CHANGES.json, each part if needed:
  { "cells": { "Sheet name": { "B2": 5, "C2": "=B2*2", "D2": { "value": 0.2, "format": "percent", "bold": true }, "E2": null } },
    "append": { "Sheet name": [["below the last row, above a total", 1], ["and another", 2]],
                "Other sheet": { "after": 5, "rows": [["below row 5", 1]] } },
    "sheets": [new sheets, as for create.mjs] }`

// Both checks on the output path come before the changes are read and the workbook is opened, and
// writing comes after all changes, so a refusal at any earlier step leaves no half-changed
// workbook.
run(
  USAGE,
  { names: ['FILE.xlsx', 'CHANGES.json'], options: { out: { type: 'string' } } },
  async (options, [path, list]) => {
    const out = needOutput(options.out, 'Changed.xlsx')
    refuseToReplace(out, options.replace)
    const { cells = {}, append = {}, sheets = [], ...others } = await readJson(resolve(list))
    const strange = Object.keys(others)
    // A misspelled part, such as "cell" for "cells", would otherwise be dropped in silence. Only
    // the first strange key is named, while a part that is left out counts as empty.
    if (strange.length) throw new Refusal(`${list} has "${strange[0]}", which means nothing here.\n${USAGE}`)
    const office = await openOffice(path, 'xlsx')
    const writer = createWriter(office)
    // New sheets are handed to the writer before any cell or row, so that later steps find it with
    // all sheets added.
    for (const sheet of sheets) writer.addSheet(sheet)
    for (const [name, places] of Object.entries(cells)) {
      for (const [place, input] of Object.entries(places)) writer.setCell(name, place, input)
    }
    // Rows come last, since they may move others: the changes name all places as they are in the old file.
    const places = Object.entries(append).map(([name, rows]) => writer.appendRows(name, rows))
    const results = writer.finish()
    renameTableColumns(office)
    // The bytes are taken only here, since `finish` and `renameTableColumns` have to be through
    // with `office` before it is turned into a file.
    await writeResult(out, office.toBytes(), options.replace)
    console.log(`Written: ${out}`)
    // An empty `taking` means that no formula took the rows in, and then "Counted in" is left out.
    for (const { place, below, taking } of places) {
      const where = below ? `, below "${below}"` : ''
      console.log(`Added: ${place}${where}${taking.length ? `. Counted in ${few(taking)}` : ''}`)
    }
    tellResults(results)
  },
)
