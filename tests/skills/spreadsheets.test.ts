/** Skills for workbooks, and for questions about tables. */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { read, utils, write } from '@e965/xlsx'
import { expect, test } from 'vitest'
import { makeWorkbook } from '#tests/support/workbook.ts'
import { bytes, folder, officePart, sheet, testCases, text, use } from './use-skills.ts'

/**
 * In a formula {row} stands for the number of its row in the sheet, and the first row below the
 * headings is 2. Times are parts of a day, hence the factor 24: 17:15 less 08:30 is 8.75 hours,
 * and Tuesday has 3.5.
 */
const HOURS = {
  name: 'Hours',
  columns: [
    'Day',
    { title: 'From', format: 'time' },
    { title: 'To', format: 'time' },
    { title: 'Hours', formula: '=(C{row}-B{row})*24', total: 'sum' },
  ],
  rows: [
    ['Mon', '08:30', '17:15'],
    ['Tue', '9:00', '12:30'],
  ],
}

testCases([
  {
    name: 'times are counted, and a new row stands above the total, whatever remarks are below it',
    files: {
      'hours.json': JSON.stringify({ sheets: [HOURS] }),
      'more.json':
        '{ "cells": { "Hours": { "A6": "Without lunch" } }, "append": { "Hours": [["Wed", "08:00", "10:00"]] } }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'hours.json', '--out', 'a.xlsx'],
      ['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx'],
    ],
    // Places in the changes are those of the workbook before the new row. The remark is set into
    // A6, two below the total in row 4. Wednesday then takes row 4, the total moves to 5 and the
    // remark to 7. The total grows from 12.25 to 14.25.
    look: () => sheet('b.xlsx'),
    expected: [
      ['Day', 'From', 'To', 'Hours'],
      ['Mon', '08:30', '17:15', '8.75'],
      ['Tue', '09:00', '12:30', '3.5'],
      ['Wed', '08:00', '10:00', '2'],
      ['Total', undefined, undefined, '14.25'],
      [],
      ['Without lunch'],
    ],
  },
  {
    name: 'hours that are added up go beyond a day',
    files: {
      'a.json':
        '{ "sheets": [{ "name": "A", "columns": ["Week", { "title": "Work", "format": "time", "total": "sum" }], "rows": [[1, "20:00"], [2, "21:30"]] }] }',
    },
    commands: [['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx']],
    // 20:00 and 21:30 make 41:30. A plain time format would begin anew after 24 hours and show
    // 17:30.
    look: async () => [(await sheet('a.xlsx')).at(-1), await use(['spreadsheets/read.mjs', 'a.xlsx'])],
    expected: [['Total', '41:30'], expect.stringContaining('| Total | 41:30:00 |')],
  },
  {
    name: 'a share below a table is that of the sums, an average has its own row, and a new row is in both',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          {
            name: '销售',
            columns: [
              '月份',
              { title: '收入', total: 'sum' },
              { title: '成本', total: 'sum' },
              { title: '成本率', format: 'percent', formula: '=C{row}/B{row}', total: 'formula' },
              { title: '订单', format: 'integer', total: 'average' },
            ],
            rows: [
              ['一月', 100, 50, null, 1],
              ['二月', 300, 30, null, 2],
            ],
          },
        ],
      }),
      'more.json': '{ "append": { "销售": [["三月", 400, 0, null, 9]] } }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx'],
    ],
    // The share in the total is 80 / 400 = 20%, not the 60% that 50% and 10% would add up to. With
    // March it is 80 / 800 = 10%, and the average of 1, 2 and 9 is 4. The first three rows are cut
    // off, so a.xlsx shows its two closing rows and b.xlsx the new row as well. The pattern takes
    // only formulas that call a function, and passes over those of the share such as =C2/B2.
    look: async () => [
      (await sheet('a.xlsx')).slice(3),
      (await sheet('b.xlsx')).slice(3),
      (await use(['spreadsheets/read.mjs', 'b.xlsx', '--formulas'])).match(/=[A-Z]+\(.*?\)/g),
    ],
    expected: [
      [
        ['合计', '400', '80', '20.0%'],
        ['平均', undefined, undefined, undefined, '1.50'],
      ],
      [
        ['三月', '400', '0', '0.0%', '9'],
        ['合计', '800', '80', '10.0%'],
        ['平均', undefined, undefined, undefined, '4.00'],
      ],
      // The formulas name just the rows of the table, and so give the same when one of them, or a row beside it, is moved.
      ['=SUM(B2:B4)', '=SUM(C2:C4)', '=AVERAGE(E2:E4)'],
    ],
  },
  {
    name: 'a row that is added to a table is in its total, and in no sum of another row',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          {
            name: 'A',
            columns: ['', '', { title: 'Both', formula: '=SUM(A{row}:B{row})', total: 'sum' }],
            rows: [[1, 2]],
          },
        ],
      }),
      'more.json': '{ "append": { "A": [[10, 20]] } }',
      'first.json': '{ "append": { "A": { "after": 1, "rows": [[100, 200]] } } }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx'],
      ['spreadsheets/edit.mjs', 'b.xlsx', 'first.json', '--out', 'c.xlsx'],
    ],
    // "after" counts the rows of the sheet with its headings, so 1 puts the new row right below
    // them, above the first one with figures. The total must reach up to it as well: 300 + 3 + 30
    // = 333. The sums across a row keep to their own row.
    look: async () => (await sheet('c.xlsx')).slice(1),
    expected: [
      ['100', '200', '300'],
      ['1', '2', '3'],
      ['10', '20', '30'],
      ['Total', undefined, '333'],
    ],
  },
  {
    name: 'a new row belongs to the sums of its workbook, and to no row beside it',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          {
            name: 'A',
            columns: ['', 'Price', { title: 'So far', formula: '=SUM(B$2:B{row})' }, 'Share'],
            rows: [
              ['Desk', 100, null, '=B2/SUM($B$2:$B$3)'],
              ['Lamp', 20, null, '=B3/SUM($B$2:$B$3)'],
              ['Net', '=SUM(B2:B3)', ''],
              ['VAT', '=B4*C5', 0.5],
              ['Total', '=B4+B5', ''],
            ],
          },
          {
            name: 'B',
            rows: [
              ['a', 1, '=SUM(B1:B2)'],
              ['b', 2, '=SUM(B2:B3)'],
              ['c', 3, '=B2+B3'],
              [],
              ['Sum', '=B1+B2+B3'],
            ],
          },
          {
            name: 'C',
            rows: [
              ['a', 1],
              ['c', 4],
              ['=SUM(B1:B2)', '=COUNTIF(A!A2:A3,"*")'],
            ],
          },
          { name: 'D', rows: [['Ann'], ['Bob'], ['Fee', 5], ['=COUNTA(A1:A2)']] },
          {
            name: 'E',
            rows: [
              ['a', 1],
              ['b', 2, '=SUM(B1:B1)'],
              ['c', 3, '=SUM(B2:B2)'],
            ],
          },
        ],
      }),
      'more.json':
        '{ "append": { "A": [["Shelf", 80]], "B": [["d", 4]], "C": { "after": 1, "rows": [["b", 2]] }, "D": { "after": 2, "rows": [["Cem"]] }, "E": [["d", 4]] } }',
    },
    commands: [['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx']],
    // The edit runs here and not under commands, since what it prints is checked too. It has to
    // come first in the list, as the sheets are read from the file it writes. Shelf stands above
    // "Net", which makes Net 200, VAT 100 and Total 300. Row 4 of sheet B gets =B3+B4, which is 7,
    // while the sum beside "b" stays 5 and does not take in the new amount. In C the new row falls
    // between the ends of the range, which then covers it: 1 + 2 + 4 = 7.
    look: async () => [
      await use(['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx']),
      await sheet('b.xlsx'),
      await sheet('b.xlsx', 1),
      await sheet('b.xlsx', 2),
    ],
    expected: [
      expect.stringContaining(
        'A: row 4, below "Lamp". Counted in D2, D3, B5, C!B3\nAdded: B: row 4, below "c". Counted in B6\nAdded: C: row 2, below "a"\nAdded: D: row 3, below "Bob". Counted in A5\nAdded: E: row 4, below "c"\n',
      ),
      [
        [undefined, 'Price', 'So far', 'Share'],
        ['Desk', '100', '100', '0.5'],
        ['Lamp', '20', '120', '0.1'],
        ['Shelf', '80', '200', '0.4'],
        ['Net', '200'],
        ['VAT', '100', '0.5'],
        ['Total', '300'],
      ],
      [['a', '1', '3'], ['b', '2', '5'], ['c', '3', '5'], ['d', '4', '7'], [], ['Sum', '10']],
      [
        ['a', '1'],
        ['b', '2'],
        ['c', '4'],
        ['7', '3'],
      ],
    ],
  },
  {
    name: 'a new row of a form stands above those that are still free',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          {
            name: 'A',
            columns: ['', 'Count', { title: 'Sum', formula: '=IF(B{row}="","",B{row}*2)', total: 'sum' }],
            rows: [['Desk', 1], [], []],
          },
          {
            name: 'B',
            columns: ['', 'Count', { title: 'Sum', formula: '=B{row}*2', total: 'sum' }],
            rows: [[], []],
          },
        ],
      }),
      'more.json': '{ "append": { "A": [["Lamp", 3]], "B": [["Lamp", 3]] } }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx'],
    ],
    // The new row is put in above the first free one and does not use it up, so both free rows are
    // still there. On sheet A it comes below "Desk", on B, where no row is filled in, right below
    // the headings. The free rows keep their formulas, which show nothing on A and 0 on B.
    look: async () => [(await sheet('b.xlsx')).slice(1), (await sheet('b.xlsx', 1)).slice(1)],
    expected: [
      [
        ['Desk', '1', '2'],
        ['Lamp', '3', '6'],
        [undefined, undefined, ''],
        [undefined, undefined, ''],
        ['Total', undefined, '8'],
      ],
      [
        ['Lamp', '3', '6'],
        [undefined, undefined, '0'],
        [undefined, undefined, '0'],
        ['Total', undefined, '6'],
      ],
    ],
  },
  {
    name: 'amounts that are given as texts are counted, codes stay as they are, and what is in doubt is named',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          {
            name: 'A',
            columns: ['Code', { title: 'Price', format: 'money', total: 'sum' }, 'Count', 'Place'],
            rows: [
              ['0815', '1.250,00 €', 5, 1],
              ['4711', '12.5', '7', '1.10'],
              ['4712', '$5', '2.000', '1E5'],
            ],
          },
        ],
      }),
      'more.json':
        '{ "cells": { "A": { "C2": "6" } }, "append": { "A": [["4713", "7,5", "8"], ["0816", 1, "+49 170"]] } }',
    },
    commands: [],
    // The cells are read as they are stored, because a text "0815" and a number can look alike
    // when shown. "0815" makes the whole column one of codes, so "4711" stays a text too. The
    // total in B7 is 1250 + 12.5 + 7.5 + 1 = 1271: "$5" is named as doubtful and not counted. The
    // scripts run within look, since their messages belong to the result.
    look: async () => [
      await use(['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx']),
      await use(['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx']),
      read(await bytes('b.xlsx')).Sheets.A,
    ],
    expected: [
      expect.stringMatching(
        /numbers: A!B2 "1.250,00 €", A!B3 "12.5", A!C3 "7"\n.*: A!D3 "1.10", A!B4 "\$5", A!C4 "2.000"\n$/,
      ),
      expect.stringMatching(/numbers: A!C2 "6", A!B5 "7,5"\n$/),
      expect.objectContaining({
        A2: expect.objectContaining({ v: '0815' }),
        A3: expect.objectContaining({ v: '4711' }),
        B7: expect.objectContaining({ v: 1271 }),
        C2: expect.objectContaining({ v: 6 }),
        D3: expect.objectContaining({ v: '1.10' }),
        D4: expect.objectContaining({ v: '1E5' }),
      }),
    ],
  },
  {
    name: 'merged cells hide no new row',
    files: { 'a.xlsx': await makeWorkbook(), 'more.json': '{ "append": { "Sales": [["Rome", 5]] } }' },
    commands: [['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx']],
    // In a merged range only the upper left cell is seen, so a row within one could be stored and
    // yet not show. The ranges are therefore taken from the XML of the sheet, and the last two
    // rows show Rome right above the total.
    look: async () => [
      (await officePart('b.xlsx', '/xl/worksheets/sheet1.xml')).match(/(?<=mergeCell ref=")[^"]*/g),
      (await sheet('b.xlsx')).slice(-2),
    ],
    expected: [
      ['A3:A4', 'D4:E6'],
      [
        ['Rome', '5.00', '10'],
        [undefined, '2', '2579'],
      ],
    ],
  },
  {
    name: 'what a point means in numbers, the rest of their table tells',
    files: {
      'a.csv': 'Monat;Umsatz\nJan;1.250,00\nFeb;980\nMrz;2.000\n',
      'b.csv': 'a;b\nx;2.000\n',
      'c.csv': 'sep=;\nPreise 2026;;\n;;\nTag;Ware;Preis\n3.1.2026;Stuhl;1.250,00 €\n',
      'd.csv': 'Name,\nx,1.659\n',
      'e.csv': 'Posten;Budget\nReise;12.000 €\n',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.csv', '--out', 'a.xlsx'],
      ['spreadsheets/create.mjs', 'b.csv', '--out', 'b.xlsx'],
      ['spreadsheets/create.mjs', 'c.csv', '--out', 'c.xlsx'],
      ['spreadsheets/create.mjs', 'd.csv', '--out', 'd.xlsx'],
      ['spreadsheets/create.mjs', 'e.csv', '--out', 'e.xlsx'],
    ],
    // In a.csv "1.250,00" settles that the point parts thousands, so "2.000" is 2000. In b.csv
    // nothing settles it, and the cell stays as it was typed. In e.csv the currency is enough to
    // read "12.000 €" as twelve thousand. The line sep=; and the empty line of c.csv leave no row
    // behind. The rows of all five sheets are put into one list, in the order of the names.
    look: async () =>
      (await Promise.all(['a', 'b', 'c', 'd', 'e'].map((name) => sheet(`${name}.xlsx`)))).flat(),
    expected: [
      ['Monat', 'Umsatz'],
      ['Jan', '1250'],
      ['Feb', '980'],
      ['Mrz', '2000'],
      ['a', 'b'],
      ['x', '2.000'],
      ['Preise 2026'],
      ['Tag', 'Ware', 'Preis'],
      ['03.01.2026', 'Stuhl', '1,250.00 €'],
      ['Name'],
      ['x', '1.659'],
      ['Posten', 'Budget'],
      ['Reise', '12,000.00 €'],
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
    // The new row moves the total from C4 to C5, and the formula on the other sheet has to move
    // with it. Before, the total was 7.5 + 2.5 = 10, which is not above 10 and gives "little". Now
    // it is 10 + 2.5 + 5 = 17.5, and "much" shows that what depends on it was calculated again.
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
    // The semicolon is what parts the fields, so the comma in "1,200.5" can only part thousands.
    // One name holds a quotation mark, a semicolon and a line break, and has to come through both
    // files whole. "=1+1" stays the text it was and does not turn into 2. The CSV that is written
    // begins with a byte order mark and parts its fields with commas.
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
  {
    name: 'a question about two tables is answered, with figures and dates as people type them',
    files: {
      'sales of may.csv':
        'Report\n\nCustomer;Paid on;Amount (€)\n1;31.5.2026;1.200,50 €\n1;1.6.2026;99,50 €\n2;2.6.2026;10 €\n3;3.6.2026;1.2万\n3;4.6.2026;2.000,00-\n3;4.6.2026;2 of 3\n',
      'customers.csv': 'id,name\n1,Li\n2,Kim\n3,Ito\n',
      'q.sql':
        'SELECT name, sum(num(amount)) AS paid, max(day(paid_on)) AS last FROM sales_of_may JOIN customers ON id = customer GROUP BY 1 ORDER BY 2 DESC',
    },
    commands: [['data-analysis/query.mjs', 'q.sql', 'sales of may.csv', 'customers.csv', '--out', 'b.csv']],
    // The heading "Report" above the table is passed over, and the names of the file and its
    // columns become names for SQL, "Paid on" as paid_on. Ito has 1.2万, which is 12000, less 2000
    // for the minus behind the number, and "2 of 3" is no amount: 10000. Li has 1200.50 + 99.50 =
    // 1300.
    look: () => text('b.csv'),
    expected: '\uFEFFname,paid,last\r\nIto,10000,2026-06-04\r\nLi,1300,2026-06-01\r\nKim,10,2026-06-02\r\n',
  },
  {
    name: 'two lists are compared, whether their numbers are texts, numbers or codes with zeros in front',
    files: {
      'customers.csv': 'id\n1001\n1002\n01003\n1004\n',
      'paid.csv': 'id;sum\n1001;5\n1003;7\n1004;2\nTotal;14\n',
      'letters.json': JSON.stringify({
        sheets: [{ name: 'A', columns: [{ title: 'id', format: 'text' }], rows: [['1001'], ['01003']] }],
      }),
    },
    commands: [['spreadsheets/create.mjs', 'letters.json', '--out', 'letters.xlsx']],
    // Each pair sets two ways of writing a number against each other: digits in a CSV file, texts
    // in a workbook, and codes with a zero in front. 01003 must be found as 1003, and so is
    // missing from no answer.
    look: () =>
      Promise.all(
        [
          ['customers.csv', 'letters.xlsx'],
          ['customers.csv', 'paid.csv'],
          ['paid.csv', 'letters.xlsx'],
        ].map((files) => {
          // A file is a table under its name without the ending, which is why the question can be
          // made from the names of the files.
          const [one, other] = files.map((file) => file.split('.')[0])
          const missing = `SELECT id FROM ${one} WHERE id NOT IN (SELECT id FROM ${other})`
          return use(['data-analysis/query.mjs', missing, ...files])
        }),
      ),
    expected: [
      '| id |\n| --- |\n| 1002 |\n| 1004 |\n',
      '| id |\n| --- |\n| 1002 |\n',
      '| id |\n| --- |\n| 1004 |\n| Total |\n',
    ],
  },
  {
    name: 'the line that says what parts the fields is no row',
    files: { 'a.csv': '\ufeffsep=|\r\nName|Note\r\nDesk|a;b;c\r\n' },
    commands: [],
    // The byte order mark stands before "sep=" and must not hide it. The line names | as the
    // separator, so the semicolons in "a;b;c" part nothing. The numbering starts with the
    // headings, which shows that the line is not counted either.
    look: () => use(['spreadsheets/read.mjs', 'a.csv']),
    expected: expect.stringContaining('| 1 | Name | Note |\n| 2 | Desk | a;b;c |'),
  },
  {
    name: 'an address in a cell has its lines, whatever program has written them',
    files: {
      'a.xlsx': await makeWorkbook({
        'xl/sharedStrings.xml': '<sst><si><t>Main street 5_x000D_\nBerlin</t></si></sst>',
      }),
    },
    commands: [],
    // Workbooks write a carriage return as _x000D_. Together with the line feed behind it, it is
    // one break and gives one <br>, with no letters of the code left over.
    look: () => use(['spreadsheets/read.mjs', 'a.xlsx', '--range', 'A1']),
    expected: expect.stringContaining('| Main street 5<br>Berlin |'),
  },
  {
    name: 'a column of any length is calculated, and soon',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          { name: 'A', rows: Array.from({ length: 130_000 }, (_, index) => [index, 'x']) },
          { name: 'B', rows: [['=MAX(A!A:A)', '=MINIFS(A!A:A,A!B:B,"x",A!A:A,">5")']] },
        ],
      }),
      'b.csv': 'a\n'.repeat(130_000),
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['spreadsheets/create.mjs', 'b.csv', '--out', 'b.xlsx'],
    ],
    // The numbers run from 0 to 129999, each beside an "x", so the greatest is 129999 and the
    // smallest above 5 is 6. b.xlsx is not read. For the long CSV file it is enough that the
    // command ends in time.
    look: () => use(['spreadsheets/read.mjs', 'a.xlsx', '--sheet', 'B']),
    expected: expect.stringContaining('| 129999 | 6 |'),
  },
  {
    name: 'formulas are calculated also where they name tables, cells and places in words',
    files: {
      'a.xlsx': await makeWorkbook(),
      'cells.json': JSON.stringify({
        cells: {
          Sales: { B3: 25 },
          2024: {
            A5: '=SUM(Sales[Amount])*Factor',
            B5: '=Sales[[#Headers],[Total]]',
            C5: '=INDIRECT("Sales!B"&ROW(A3))',
          },
        },
      }),
    },
    commands: [['spreadsheets/edit.mjs', 'a.xlsx', 'cells.json', '--out', 'b.xlsx']],
    // The last row has one answer for each way of naming: a column of a table times a named value,
    // a heading of that table, and an address put together from text. B3 is set to 25 in the same
    // call, and the third formula must already find it.
    look: async () => (await sheet('b.xlsx', 1)).at(-1),
    expected: ['2579', 'Total', '25'],
  },
  {
    name: 'zeros that a library has stored in place of results are in no sum',
    files: {
      'a.xlsx': await makeWorkbook({
        'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${['5*2', 'B2*2', 'SUM(A1:A2)']
          .map((formula, row) => `<row r="${row + 1}"><c r="A${row + 1}"><f>${formula}</f><v>0</v></c></row>`)
          .join('')}</sheetData></worksheet>`,
        'xl/workbook.xml': `<workbook xmlns:r="r"><sheets><sheet name="A" r:id="rId1"/></sheets><calcPr calcId="124519" fullCalcOnLoad="1"/></workbook>`,
      }),
      'b.json': '{ "cells": { "A": { "B2": 10 } } }',
    },
    commands: [['spreadsheets/edit.mjs', 'a.xlsx', 'b.json', '--out', 'b.xlsx']],
    // All three formulas are stored with the result 0. A1 is 5*2 and depends on no cell that is
    // changed, yet its 0 may not be kept, or the sum in A3 would be 20 and not 10 + 20 = 30.
    look: () => use(['spreadsheets/read.mjs', 'b.xlsx']),
    expected: expect.stringContaining('| 1 | 10 |  |\n| 2 | 20 | 10 |\n| 3 | 30 |  |'),
  },
  {
    name: 'sums of cents are compared as in every spreadsheet',
    files: {
      'a.json':
        '{ "sheets": [{ "name": "A", "rows": [["=IF(0.1+0.2=0.3,\\"equal\\",\\"not\\")", "=0.3-0.1-0.2"]] }] }',
    },
    commands: [['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx']],
    // In binary numbers 0.1 + 0.2 is a little more than 0.3, and 0.3 - 0.1 - 0.2 is a little less
    // than 0. Plain arithmetic would answer "not" and a tiny negative number.
    look: () => use(['spreadsheets/read.mjs', 'a.xlsx']),
    expected: expect.stringContaining('| equal | 0 |'),
  },
  {
    name: 'what people write in short is read as they mean it',
    files: {
      'a.csv':
        'size,born\n0.125 kg,5.5.50\n1.8m,5.5.35\n$1.8m,"Jan 5, 2026 10:15"\n1.250 kg,"12 tháng 7, 2026"\n45 mn,1er/01/2026\n',
    },
    commands: [],
    // The same letter means different things: "1.8m" is a length of 1.8, but "$1.8m" is 1800000.
    // "1.250 kg" is 1.25, as "0.125 kg" in the same column has a decimal point. A year of two
    // digits can fall in either century: 50 becomes 1950 and 35 becomes 2035. The pattern picks
    // numbers and dates out of the printed table and leaves its lines and headings.
    look: async () =>
      (await use(['data-analysis/query.mjs', 'SELECT num(size), day(born) FROM a', 'a.csv'])).match(
        /[\d.-]+\d/g,
      ),
    expected: [
      '0.125',
      '1950-05-05',
      '1.8',
      '2035-05-05',
      '1800000',
      '1.25',
      '2026-07-12',
      '45',
      '2026-01-01',
    ],
  },
])

// Each row has its name, the cells of one column and their sum. The cells are read in the light of
// each other: "2.000" is 2000 beside "1,5", while "3.250" is 3.25 beside "1.5". A hyphen is a
// minus in "CHF-12.50", where the others in the column are expenses, but not in "Rs-15,000" beside
// "400-€". In the debits and credits, S and DR take away and H adds: -120 + 80 - 1250.5 = -1290.5.
test.each([
  ['one that is typed otherwise', '1.5\n3.250\n"2,5"', 7.25],
  ['decimal commas', '"1,5"\n"0,25"\n2.000', 2001.75],
  ['three decimals', '1.659\n1.712', 3.371],
  ['an average that SQL has written', '0.5706666666666667\n0.5', 1.0706666666666667],
  ['weights', '0.750 kg\n1.250 kg', 2],
  ['whole thousands', '$2.000\n$500', 2500],
  ['rates', '6.875%\n7 %', 0.13875],
  ['millions beside a currency, and minutes', '12M EUR\nUSD 1.8m\n45 mn', 13_800_045],
  ['millions, billions and metres', '1.2M\n350K\n$2.4B\n5 m PVC', 2_401_550_005],
  ['debits and credits', '"120,00 S"\n"80,00 H"\n"1.250,50 DR"', -1290.5],
  ['expenses', '-CHF 12.50\nCHF-12.50\n-US$12.50\n-₹12.50\n"-R$ 12,50"\n"12,50- EUR"', -75],
  ['expenses beside a sign', '"₹-3,400"\nCHF-500\nRs.-100\n"12,50- EUR"', -4012.5],
  ['prices with a hyphen', '"Rs-15,000"\n"PKR-1,600"\n400-€\nEuro-50', 17_050],
  ['letters that look like a factor', '"80,00 MX$"\n500Kč\n2M$\n8k元', 2_008_580],
  ['places, ranges and dashes', 'A-12\n2024-12\n10-12 €\nMenu - CHF 8\n125 kr.-', 145],
  ['losses', '"(USD 1,200.00)"\n"USD 3,000.00"\n-.5 %', 1799.995],
])('a column is added up as its user means it: %s', async (_name, cells, sum) => {
  await writeFile(join(folder, 'a.csv'), `n\n${cells}\n`)
  await use(['data-analysis/query.mjs', 'SELECT sum(num(n)) FROM a', 'a.csv', '--out', 'b.csv'])
  // The sum is in the second line, below the heading. It is compared to ten decimals, because sums
  // of fractions in binary are seldom exact.
  expect(Number((await text('b.csv')).split('\r\n')[1])).toBeCloseTo(sum, 10)
})

// The workbook is built with the library and not by a script of the skill, since each formula
// needs a stored result that the test chooses.
test('below a new row, formulas that count rows go on counting, and a number that was given once stays', async () => {
  const list = utils.aoa_to_sheet([['No', 'Link', 'Receipt']])
  for (const row of [2, 3, 4]) {
    list[`A${row}`] = { t: 'n', v: row - 1, f: `ROW(A${row})-1` }
    list[`B${row}`] = { t: 's', v: `to ${row}`, f: 'HYPERLINK("#A"&ROW(),"to "&ROW())' }
    // The formula refers to its own cell: once there is a receipt number it keeps it, otherwise it
    // makes one from the year of today and the row. Calculated afresh, it would lose the number
    // that was given.
    list[`C${row}`] = { t: 's', v: `2025-${row}`, f: `IF(C${row}<>0,C${row},YEAR(TODAY())&"-"&ROW())` }
  }
  // The library writes only what lies within this range. It still covers just the headings, as the
  // cells were put in one by one.
  list['!ref'] = 'A1:C4'
  const book = write({ SheetNames: ['A'], Sheets: { A: list } }, { type: 'buffer', bookType: 'xlsx' })
  await writeFile(join(folder, 'a.xlsx'), book)
  // An empty row goes in below row 2, the first one with figures. Its cells can only be filled by
  // formulas taken over from its neighbours.
  await writeFile(join(folder, 'more.json'), '{ "append": { "A": { "after": 2, "rows": [[]] } } }')
  await use(['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx'])
  // The old rows 3 and 4 are now 4 and 5. Their counts and links follow the new places, but the
  // receipts stay 2025-3 and 2025-4. The new row is counted and linked and has no receipt.
  expect((await sheet('b.xlsx')).slice(1)).toEqual([
    ['1', 'to 2', '2025-2'],
    ['2', 'to 3'],
    ['3', 'to 4', '2025-3'],
    ['4', 'to 5', '2025-4'],
  ])
})

// The two changes depend on each other. The new row on Sales shows "New" only if the list of names
// in its formula has grown by the row added to Names.
test('one call adds a customer and, beside its name on another sheet, its amount', async () => {
  const names = {
    name: 'Names',
    columns: ['No', { title: 'Name', total: 'count' }],
    rows: [
      [1, 'Ann'],
      [2, 'Bob'],
    ],
  }
  // Row 2 takes the first name, row 3 the second. In row 4 the third is asked for, which lies
  // beyond B$3, and IFERROR makes that an empty text. After the change to Names the range has to
  // end at B$4.
  const formula = '=IFERROR(INDEX(Names!B$2:B$3,ROW()-1),"")'
  // The three empty rows carry the name formula too, so they are not blank, but they still count
  // as free. The new sale goes in above them, in row 4.
  const sales = {
    name: 'Sales',
    columns: [{ title: 'Name', formula }, 'Sold'],
    rows: [[null, 5], [null, 7], [], [], []],
  }
  await writeFile(join(folder, 'a.json'), JSON.stringify({ sheets: [names, sales] }))
  // The null leaves the first cell to the formula of the column. A name written there would hide
  // whether the formula works.
  await writeFile(join(folder, 'b.json'), '{ "append": { "Names": [[3, "New"]], "Sales": [[null, 9]] } }')
  await use(['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'])
  await use(['spreadsheets/edit.mjs', 'a.xlsx', 'b.json', '--out', 'b.xlsx'])
  expect((await sheet('b.xlsx', 1)).slice(1, 4)).toEqual([
    ['Ann', '5'],
    ['Bob', '7'],
    ['New', '9'],
  ])
})

test('names are the same in capitals, with spaces behind them and as a Mac writes them', async () => {
  await writeFile(join(folder, 'a.csv'), 'name\nMÜLLER\nStraße\nÉmile\nNew\n')
  // Here ü is a u followed by a separate mark, and a space stands behind the name. The last line
  // is a name that is empty.
  await writeFile(join(folder, 'b.csv'), 'name\nMu\u0308ller \nSTRASSE\némile\n""\n')
  const ask = (sql: string) => use(['data-analysis/query.mjs', sql, 'a.csv', 'b.csv'])
  // The empty name has to be left out. In SQL, NOT IN is never true for a list that holds NULL, so
  // the answer would have no rows at all.
  const missing =
    'SELECT name FROM a WHERE fold(name) NOT IN (SELECT fold(name) FROM b WHERE name IS NOT NULL)'
  expect(await ask(missing)).toBe('| name |\n| --- |\n| New |\n')
  // The pattern goes through fold as well, which must leave the signs % as they are.
  expect(await ask("SELECT count(*) FROM b WHERE fold(name) LIKE fold('%müll%')")).toContain('| 1 |')
})

// The 13 in 6/13 can only be a day, so there the month comes first. In the second list 31/1 and
// 15/1 outweigh the single 1/13. Where no number is above 12, both ways are named, unless the
// dates are written with points, which puts the day first.
test.each([
  ['of the month in the second place', '11/8/2026\n6/13/2026\n', "use day(…, 'mdy') |"],
  ['with one slip of the pen', '31/1/2026\n1/13/2026\n15/1/2026\n', 'use day(…) |'],
  ['that can be read in both ways', '11/8/2026\n6/12/2026\n', "use day(…), or day(…, 'mdy') if"],
  ['with points', '11.8.2026\n6.12.2026\n', 'use day(…) |'],
])('dates %s are described as they are to be read', async (_name, days, expected) => {
  await writeFile(join(folder, 'a.csv'), `day\n${days}`)
  expect(await use(['data-analysis/describe.mjs', 'a.csv'])).toContain(expected)
})

// The numbers are those of the file, where the headings are row 1: entry 0 of the lists is row 2.
// "North Total" is thus row 3, "华北小计" 5, "2025 Total" 8 and "Total général:" 9. "Total Tools" and
// "2 nights in total" have a year like any other entry and are not named.
test('rows with totals are named, and customers with such names are none', async () => {
  const table = {
    Region: [
      'North',
      'North Total',
      '华北',
      '华北小计',
      'Total Tools',
      '2 nights in total',
      '2025 Total',
      'Total général:',
    ],
    Year: [2025, '', 2025, '', 2025, 2025, '', ''],
  }
  // The two lists belong together by their index, which also serves as the number sold.
  const rows = table.Region.map((region, index) => `${region},${table.Year[index]},${index}\n`)
  await writeFile(join(folder, 'a.csv'), `Region,Year,Sold\n${rows.join('')}`)
  expect(await use(['data-analysis/describe.mjs', 'a.csv'])).toContain(
    'such as row 9, "Total général:". If they add up others, leave them out with WHERE row_number NOT IN (3, 5, 8, 9).',
  )
})

// "Total Tools" is a customer with payments of 7 and 8, and "Total Tools Total" is the sum of 15
// below them. The last row adds Ann's 5 to make 20. Rows 5 and 6 are sums by their customer, while
// rows 2 and 4 are payments that only have such a name.
test('payments that are called "Total" are named apart from the sums, as is a customer from his subtotal', async () => {
  const rows = [
    'Ann,Total,5',
    'Total Tools,Part,7',
    'Total Tools,Total,8',
    'Total Tools Total,,15',
    'Total general,,20',
  ]
  await writeFile(join(folder, 'a.csv'), `Customer,Payment,Amount\n${rows.join('\n')}`)
  const told = await use(['data-analysis/describe.mjs', 'a.csv'])
  // Two lists are expected, so that whoever asks can leave out the sums and keep the payments.
  expect(told.match(/(?<=NOT IN )[^.]*/g)).toEqual(['(5, 6)', '(2, 4)'])
})

test('a list without headings has all its entries', async () => {
  await writeFile(join(folder, 'a.csv'), 'Ann,5\nBob,7\n')
  // With 0 for the headings the first line is an entry like the second. Otherwise Ann would become
  // the name of a column and her 5 would be missing from the sum.
  expect(await use(['data-analysis/describe.mjs', 'a.csv', '--heads', '0'])).toContain('2 rows')
  // Columns without a heading are called by their place, counted from 1.
  const sum = 'SELECT sum(column_2) FROM a'
  expect(await use(['data-analysis/query.mjs', sum, 'a.csv', '--heads', '0'])).toContain('| 12 |')
})

test('a region that is joined over its shops belongs to each of them, and an amount counts once', async () => {
  // The nulls are cells that a merged one covers, or that are really empty, such as the rent of
  // "Q1 2026". The values alone do not tell which, only the ranges set below do.
  const shops = utils.aoa_to_sheet([
    ['Region', 'Rent', 'Sold', 'Fee'],
    [null, 'a month', 'pieces', null],
    ['Nord', 'CHF 30', 100, '60 Euro'],
    [null, null, 200],
    ['Filiale 3', null, 400, 'ca. 300'],
    [null, null, 800],
    ['Q1 2026', null, 1600],
    [null, null, 3200],
  ])
  // The library keeps merged ranges as pairs of corners counted from 0, so the places are turned
  // into these. B3:B6 reaches over two regions.
  shops['!merges'] = ['A1:A2', 'A3:A4', 'A5:A6', 'A7:A8', 'B3:B6', 'D3:D4', 'D5:D6'].map((place) =>
    utils.decode_range(place),
  )
  const book = write({ SheetNames: ['A'], Sheets: { A: shops } }, { type: 'buffer', bookType: 'xlsx' })
  await writeFile(join(folder, 'a.xlsx'), book)
  const sql = 'SELECT region, sum(num(sold)), sum(num(rent)), sum(num(fee)) FROM a GROUP BY 1 ORDER BY 2'
  // The name of a region holds for each of its rows, so Nord has 100 + 200 = 300 sold. An amount
  // counts only in the first row of its range: the rent of 30 is Nord's, and "Filiale 3" has none,
  // though the range covers its rows. "ca. 300" still counts as 300. The empty line comes from row
  // 2, which has only units.
  expect(await use(['data-analysis/query.mjs', sql, 'a.xlsx'])).toContain(
    '|  |  |  |  |\n| Nord | 300 | 30 | 60 |\n| Filiale 3 | 1200 |  | 300 |\n| Q1 2026 | 4800 |  |  |',
  )
})

// A time may stand before or behind the date, joined by "h" or a colon, and must not be taken for
// a part of it. In "15:03:2022" the colons part the date itself.
test.each([
  ['13/11/25 h 10:30', '2025-11-13'],
  ['2026-01-05:14:30', '2026-01-05'],
  ['15:03:2022', '2022-03-15'],
  ['10h15 5.1.2026', '2026-01-05'],
])('the day of "%s" is %s', async (text, day) => {
  // The question needs a table to run on. With a single row it gives the day just once.
  await writeFile(join(folder, 'a.csv'), 'n\n1\n')
  expect(await use(['data-analysis/query.mjs', `SELECT day('${text}') FROM a`, 'a.csv'])).toContain(
    `| ${day} |`,
  )
})

test('where nothing says what "48.137" is, a question says how to', async () => {
  await writeFile(join(folder, 'a.csv'), 'name;place\nx;48.137\n')
  const ask = (sql: string) => use(['data-analysis/query.mjs', sql, 'a.csv'])
  // A guess could be wrong by a factor of 1000, so the question fails, and its message shows how
  // to name the decimal sign.
  await expect(ask('SELECT num(place) FROM a')).rejects.toMatchObject({
    stderr: expect.stringContaining("num(…, '.')"),
  })
  // The second argument is the decimal sign. With the point the text is 48.137, and with the comma
  // the point parts thousands, which gives 48137.
  expect(await ask("SELECT num(place, '.'), num(place, ',') FROM a")).toContain('| 48.137 | 48137 |')
  // A number with thirteen digits must come back whole, neither rounded nor with an exponent.
  expect(await ask('SELECT 4006381333931')).toContain('| 4006381333931 |')
})

// Another column helps only where it is of the same kind. The positions 1.1 and 1.2 do not make
// "1.250 €" a small amount, but prices such as "2,50" show that the comma is the decimal sign, so
// "1.250" is 1250. Beside 12.5 gallons, "$3.459" keeps its three decimals. The last table is
// parted by tabs, although its file is called .csv.
test.each([
  ['beside positions', 'place;n\n1.1;1.250 €\n1.2;2.500 €\n', 3750],
  ['beside prices', 'place;price;n\n1.1;2,50;1.250\n1.2;3,50;2.500\n', 3750],
  ['beside gallons', 'gallons,n\n12.5,$3.459\n11.2,$3.519\n', 6.978],
  ['from a clipboard', 'item\tn\nPaper\t1,250\nDesk\t980\n', 2230],
])('other columns tell what an amount is: %s', async (_name, table, sum) => {
  await writeFile(join(folder, 'a.csv'), table)
  expect(await use(['data-analysis/query.mjs', 'SELECT sum(num(n)) FROM a', 'a.csv'])).toContain(`| ${sum} |`)
})

// In a.csv "0,750 kg" shows that the comma is a decimal sign, which makes 0.75 + 1.25 = 2. The
// same "1,250 kg" stands alone in b.csv, where nothing tells what it means.
test('a second file does not change the sums of the first', async () => {
  await writeFile(join(folder, 'a.csv'), 'n\n"0,750 kg"\n"1,250 kg"\n')
  await writeFile(join(folder, 'b.csv'), 'n\n"1,250 kg"\n')
  const sum = (...files: string[]) =>
    use(['data-analysis/query.mjs', 'SELECT sum(num(n)) FROM a', 'a.csv', ...files])
  expect(await sum()).toContain('| 2 |')
  // With the second file the same question fails and names the doubtful value. It does not answer
  // with another sum.
  await expect(sum('b.csv')).rejects.toMatchObject({ stderr: expect.stringContaining('1,250 kg') })
})
