/** Translated documents and workbooks. */
import { expect } from 'vitest'
import { makeWorkbook } from '#tests/support/workbook.ts'
import {
  officeFile,
  officePart,
  packOffice,
  sheet,
  testCases,
  text,
  use,
  wordFile,
  wordHtml,
  wordText,
} from './use-skills.ts'

/**
 * A document with what Word writes and this application never does: a line in two parts, a field that says what to type
 * there, a round bullet.
 */
function wordForm(): Buffer {
  // Package, relationship and word-processing namespaces all begin with this prefix, so the parts
  // below add only their own tails. The content type of the main part is a media type rather than
  // a namespace and is spelled out in full.
  const space = 'http://schemas.openxmlformats.org'
  // The first two parts make the package openable: one gives the type of the main part, the other
  // points to it. The body keeps both words of the first paragraph in a single run, parted by
  // `w:ptab`, so joining texts by run would lose the tab. The hint is marked twice, by
  // `w:showingPlcHdr` and by the run style. The bullet level comes before the decimal one, which
  // is why the latter is listed as "numbering 2" although the bullet is not listed.
  const parts = {
    '[Content_Types].xml': `<Types xmlns="${space}/package/2006/content-types"><Override PartName="/word/document.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>`,
    '_rels/.rels': `<Relationships xmlns="${space}/package/2006/relationships"><Relationship Id="a" Type="${space}/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>`,
    'word/document.xml': `<w:document xmlns:w="${space}/wordprocessingml/2006/main"><w:body><w:p><w:r><w:t>Left</w:t><w:ptab/><w:t>Right</w:t></w:r></w:p><w:p><w:sdt><w:sdtPr><w:showingPlcHdr/></w:sdtPr><w:sdtContent><w:r><w:rPr><w:rStyle w:val="PlaceholderText"/></w:rPr><w:t>Type here</w:t></w:r></w:sdtContent></w:sdt></w:p></w:body></w:document>`,
    'word/numbering.xml': `<w:numbering xmlns:w="${space}/wordprocessingml/2006/main"><w:lvl><w:numFmt w:val="bullet"/><w:lvlText w:val="o"/></w:lvl><w:lvl><w:numFmt w:val="decimal"/><w:lvlText w:val="Clause %1"/></w:lvl></w:numbering>`,
  }
  return packOffice(parts)
}

/** A diagram, and the drawing of itself that it keeps. */
const DIAGRAM = officeFile('ppt/presentation.xml', {
  'ppt/presentation.xml': '<p:presentation xmlns:p="p"/>',
  'ppt/diagrams/data1.xml':
    '<d:pt xmlns:d="d" xmlns:a="a"><d:t><a:p><a:r><a:t>Plan</a:t></a:r></a:p></d:t></d:pt>',
  'ppt/diagrams/drawing1.xml':
    '<d:sp xmlns:d="d" xmlns:a="a"><d:txBody><a:p><a:r><a:t>Plan</a:t></a:r></a:p></d:txBody></d:sp>',
})

/** A text box as Word writes it: once for itself, and once for its versions from before 2010. */
const TEXT_BOX = wordFile(
  `<w:p><w:r><mc:AlternateContent>${['Choice', 'Fallback']
    .map(
      (kind) =>
        `<mc:${kind}><w:txbxContent><w:p><w:r><w:t>Sale</w:t></w:r></w:p></w:txbxContent></mc:${kind}>`,
    )
    .join('')}</mc:AlternateContent></w:r></w:p>`,
)

// Within a case the commands build on each other: a file named after `--out` is the input of a
// later command or is read by `look`, so their order matters. The whole array is evaluated before
// `testCases` is called, so the workbooks awaited inside it are made before any case is handed
// over.
testCases([
  {
    name: 'a document is translated in portions and keeps its looks',
    files: {
      'a.md': '# Hello\n\nGood **day**, all',
      'de-2.json': '{ "document 2": ["Guten ", "Tag", ""] }',
      'de-1.json': '{ "document 1": "Hallo" }',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['translate-documents/shared/texts.mjs', 'list', 'a.docx', '--size', '1', '--out', 'en.json'],
      [
        'translate-documents/shared/texts.mjs',
        'apply',
        'a.docx',
        'de-1.json',
        'de-2.json',
        '--out',
        'b.docx',
      ],
    ],
    // With a size of 1 each paragraph gets its own portion, so the second file holds only
    // "document 2". Its text comes as three strings because the bold word splits the paragraph,
    // and a translation gives one string for each: "Guten " stays plain, "Tag" takes the bold, and
    // the empty third string removes ", all".
    look: async () => [JSON.parse(await text('en-2.json')), await wordHtml('b.docx')],
    expected: [{ 'document 2': ['Good ', 'day', ', all'] }, '<p>Hallo</p><p>Guten <strong>Tag</strong></p>'],
  },
  {
    name: 'texts stay on their side of a tab, and what is filled in is no longer a hint',
    files: {
      'a.docx': wordForm(),
      'new.json': '{ "document 1": ["Links", "Rechts"], "document 2": "Anna" }',
    },
    commands: [
      ['word-documents/shared/texts.mjs', 'list', 'a.docx', '--out', 'texts.json'],
      ['word-documents/shared/texts.mjs', 'apply', 'a.docx', 'new.json', '--out', 'b.docx'],
    ],
    // The replacement drops everything up to the body and the whitespace attributes, leaving only
    // the markup that matters. The `s` flag lets the first alternative run across line breaks. In
    // the result `w:sdtPr` and `w:rPr` are empty: with either hint mark left in place, "Anna"
    // would still count or look like a prompt.
    look: async () => {
      const written = await officePart('b.docx', '/word/document.xml')
      return [
        JSON.parse(await text('texts.json')),
        written.replace(/^.*<w:body>| xml:space="preserve"/gs, ''),
      ]
    },
    expected: [
      { 'document 1': ['Left', 'Right'], 'document 2': 'Type here', 'numbering 2': 'Clause %1' },
      '<w:p><w:r><w:t>Links</w:t><w:ptab/><w:t>Rechts</w:t></w:r></w:p><w:p><w:sdt><w:sdtPr/><w:sdtContent><w:r><w:rPr/><w:t>Anna</w:t></w:r></w:sdtContent></w:sdt></w:p></w:body></w:document>',
    ],
  },
  {
    name: 'a diagram shows its new words',
    files: { 'a.pptx': DIAGRAM, 'de.json': '{ "diagrams/data1 1": "Ziel" }' },
    commands: [['translate-documents/shared/texts.mjs', 'apply', 'a.pptx', 'de.json', '--out', 'b.pptx']],
    // The translation is keyed to the data part, yet the drawing part is read here. Both start
    // with "Plan", so this passes only if the new word is carried over from the data to the stored
    // drawing.
    look: () => officePart('b.pptx', '/ppt/diagrams/drawing1.xml'),
    expected: expect.stringContaining('<a:t>Ziel</a:t>'),
  },
  {
    name: 'a text box is translated once, for newer and older programs',
    files: { 'a.docx': TEXT_BOX, 'de.json': '{ "document 2": "Unser\\nAngebot" }' },
    commands: [
      ['translate-documents/shared/texts.mjs', 'list', 'a.docx', '--out', 'en.json'],
      ['translate-documents/shared/texts.mjs', 'apply', 'a.docx', 'de.json', '--out', 'b.docx'],
    ],
    // "Sale" stands in the file twice but is listed under one key. The matches come in document
    // order, so two equal groups of three show that both copies were written, and a leftover
    // "Sale" would appear among them. The `\n` in the JSON string turns into a `w:br` in each
    // copy.
    look: async () => [
      JSON.parse(await text('en.json')),
      (await officePart('b.docx', '/word/document.xml')).match(/Sale|Unser|<w:br\/>|Angebot/g),
    ],
    expected: [{ 'document 2': 'Sale' }, ['Unser', '<w:br/>', 'Angebot', 'Unser', '<w:br/>', 'Angebot']],
  },
  {
    name: 'what a workbook makes of its words is renewed with them',
    files: {
      'a.json':
        '{ "sheets": [{ "name": "A", "rows": [["Sales", "=A1&\\" total\\""], ["x", "=IF(A1=\\"Sales\\",\\"Sales\\",0)"], ["y", "=GAMMA(2)"]] }] }',
      'new.json': '{ "Sales": "Umsatz" }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['translate-documents/shared/texts.mjs', 'replace', 'a.xlsx', 'new.json', '--out', 'b.xlsx'],
    ],
    // Reading without `--formulas` shows results, so this checks recalculated values. B1 joins the
    // new A1 to " total". B2 needs both of its "Sales" literals replaced: with only the cell
    // changed, the comparison would fail and give 0. `GAMMA(2)` is expected as a formula instead
    // of a value.
    look: () => use(['spreadsheets/read.mjs', 'b.xlsx']),
    expected: expect.stringContaining('| Umsatz | Umsatz total |\n| 2 | x | Umsatz |\n| 3 | y | =GAMMA(2) |'),
  },
  {
    name: 'the text boxes of a workbook are read, and translated with its cells',
    files: {
      'a.xlsx': await makeWorkbook({
        'xl/worksheets/_rels/sheet2.xml.rels':
          '<Relationships><Relationship Id="a" Type="x/drawing" Target="../drawings/drawing1.xml"/></Relationships>',
        'xl/drawings/drawing1.xml':
          '<d:wsDr xmlns:d="d" xmlns:a="a"><d:oneCellAnchor><d:sp><d:nvSpPr><d:cNvPr id="2" name="Hint"/></d:nvSpPr><d:txBody><a:p><a:r><a:t>Without VAT</a:t></a:r></a:p></d:txBody></d:sp></d:oneCellAnchor></d:wsDr>',
      }),
      'de.json': '{ "drawings/drawing1 1": "Ohne MwSt." }',
    },
    commands: [['translate-documents/shared/texts.mjs', 'apply', 'a.xlsx', 'de.json', '--out', 'b.xlsx']],
    // The translation key follows the path of the drawing part, while the reader labels the box
    // with the `name` of its shape, "Hint". The box is reached through the relationships of the
    // sheet, so the sheet has to be chosen for it to be shown.
    look: () => use(['spreadsheets/read.mjs', 'b.xlsx', '--sheet', '2024']),
    expected: expect.stringContaining('[Hint: Ohne MwSt.]'),
  },
  {
    name: 'formulas of a translated workbook look for the new words',
    files: {
      'a.json':
        '{ "sheets": [{ "name": "A", "rows": [["销售部", 5], ["=SUMIF(A1:A1,\\"销售部\\",B1:B1)"]] }] }',
      'en.json': '{ "sharedStrings 1": "The \\"Sales\\"" }',
      'same.json': '{ "cells": { "A": { "B1": 7 } } }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['translate-documents/shared/texts.mjs', 'apply', 'a.xlsx', 'en.json', '--out', 'b.xlsx'],
      ['spreadsheets/edit.mjs', 'b.xlsx', 'same.json', '--out', 'c.xlsx'],
    ],
    // The new text contains quotes, which must be doubled inside a formula literal for the formula
    // to stay valid. Setting B1 from 5 to 7 afterwards makes a stale sum visible: 7 comes out only
    // if the criterion matches the translated A1, whereas the old criterion would match nothing
    // and give 0.
    look: () => sheet('c.xlsx'),
    expected: [['The "Sales"', '7'], ['7']],
  },
  {
    name: 'a translated workbook has the sums of before, and what has not is named',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          {
            name: 'A',
            rows: [
              ['offen', 5, '=SUMIF(A1:A3,"<>bezahlt",B1:B3)'],
              ['bezahlt', 7, '=SUMIF(A1:A3,"=OFFEN",B1:B3)'],
              ['offen seit Mai', 9, '=COUNTIF(A1:A3,"offen*")'],
            ],
          },
        ],
      }),
      'en.json':
        '{ "sharedStrings 1": "open", "sharedStrings 2": "paid", "sharedStrings 3": "open since May" }',
    },
    commands: [['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx']],
    // The last command runs here because its printed message is part of the check, and it must
    // finish before `b.xlsx` is read. C1 excludes "paid" and adds 5 + 9 = 14. C2 matches "open"
    // although its criterion was written in capitals, giving 5. The wildcard in C3 keeps its old
    // word, so its count falls from 2 to 0 and is reported; the slice leaves that row out.
    look: async () => [
      await use(['translate-documents/shared/texts.mjs', 'apply', 'a.xlsx', 'en.json', '--out', 'b.xlsx']),
      (await sheet('b.xlsx')).slice(0, 2),
    ],
    expected: [
      expect.stringContaining(':\nA!C3: 0, before 2: =COUNTIF(A1:A3,"offen*")\n'),
      [
        ['open', '5', '14'],
        ['paid', '7', '5'],
      ],
    ],
  },
  {
    name: 'the colours of a translated workbook are where they were',
    files: {
      'a.xlsx': await makeWorkbook({
        'xl/worksheets/sheet2.xml':
          '<worksheet><sheetData><row r="1"><c r="A1" t="inlineStr"><is><t>offen</t></is></c></row></sheetData><conditionalFormatting sqref="A1"><cfRule type="containsText" text="offen"><formula>SEARCH("offen",A1)</formula></cfRule></conditionalFormatting></worksheet>',
      }),
      'en.json': '{ "offen": "open" }',
    },
    commands: [['translate-documents/shared/texts.mjs', 'replace', 'a.xlsx', 'en.json', '--out', 'b.xlsx']],
    // The three matches are, in order, the cell, the `text` attribute of the rule and the literal
    // in its `SEARCH` formula. All must change together, since a rule still looking for "offen"
    // would no longer find the cell. A missed one would show up as the old word.
    look: async () => (await officePart('b.xlsx', '/xl/worksheets/sheet2.xml')).match(/offen|open/g),
    expected: ['open', 'open', 'open'],
  },
  {
    name: 'the "M" of months stays one when the sizes of a workbook are written out',
    files: {
      'a.json':
        '{ "sheets": [{ "name": "A", "rows": [["M"], ["=DATEDIF(1,99,\\"M\\")&IF(A1=\\"M\\",TEXT(1,\\"M\\"),\\"M\\")"]] }] }',
      'words.json': '{ "M": "medium" }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['translate-documents/shared/texts.mjs', 'replace', 'a.xlsx', 'words.json', '--out', 'b.xlsx'],
    ],
    // The same letter is a word in some places and a code in others. The comparison with A1 and
    // the last result of `IF` follow the cell to "medium", while the unit of `DATEDIF` and the
    // format of `TEXT` must stay "M" to keep their meaning.
    look: () => use(['spreadsheets/read.mjs', 'b.xlsx', '--formulas']),
    expected: expect.stringContaining('=DATEDIF(1,99,"M")&IF(A1="medium",TEXT(1,"M"),"medium")'),
  },
  {
    name: 'words take each other’s places, and so do the columns of a table in its formulas',
    files: {
      'a.md': '# C# &amp; more #\n\nThe buyer pays the seller in 2025 and 2026.',
      'words.json': '{ "buyer": "seller", "seller": "buyer", "2025": "2026", "2026": "2027" }',
      'a.xlsx': await makeWorkbook({
        'xl/worksheets/sheet2.xml':
          '<worksheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><sheetData><row r="1"><c r="A1"><f>SUM(Sales[Amount])</f></c><c r="B1"><f>SUM(Sales[[#All],[Total]])</f></c><c r="C1"><f>SUM(Other[Total])</f></c></row></sheetData></worksheet>',
      }),
      'cells.json': '{ "cells": { "Sales": { "B1": "Total", "C1": "Amount" } } }',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['word-documents/shared/texts.mjs', 'replace', 'a.docx', 'words.json', '--out', 'b.docx'],
      ['spreadsheets/edit.mjs', 'a.xlsx', 'cells.json', '--out', 'b.xlsx'],
    ],
    // Replacements must happen in one pass: done one after another, "buyer" would become "seller"
    // and then "buyer" again, and 2025 would end as 2027. The headers of the table are swapped
    // likewise, so its formulas trade columns, while `Other[Total]` belongs to another table and
    // stays. The lazy pattern stops at a bracket followed by a closing parenthesis, which keeps
    // the nested `[[#All],[Amount]]` whole.
    look: async () => [
      await wordText('b.docx'),
      (await use(['spreadsheets/read.mjs', 'b.xlsx', '--sheet', '2024', '--formulas'])).match(
        /\w+\[.*?\](?=\))/g,
      ),
    ],
    expected: [
      ['C# & more', 'The seller pays the buyer in 2026 and 2027.'],
      ['Sales[Total]', 'Sales[[#All],[Amount]]', 'Other[Total]'],
    ],
  },
])
