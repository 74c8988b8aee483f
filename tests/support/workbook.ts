/** A workbook of two sheets that hold what programs store beside values, such as shared formulas, tables and styles. */
import JSZip from 'jszip'

const MAIN = 'xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"'
/**
 * The same address starts the type of a relationship and, through LINKS, names the namespace of
 * r:id attributes.
 */
const TYPES = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const LINKS = `xmlns:r="${TYPES}"`

/**
 * Ids come from position, counted from 1, so the order of entries matters: the workbook's
 * r:id="rId2" means the second entry given for it. Put new entries last, or the ids used in other
 * parts point elsewhere. Types and targets go in unescaped.
 */
const relations = (...entries: [type: string, target: string][]) =>
  `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${entries
    .map(([type, target], n) => `<Relationship Id="rId${n + 1}" Type="${TYPES}/${type}" Target="${target}"/>`)
    .join('')}</Relationships>`

/**
 * Cells with t="s" hold an index into sharedStrings.xml, so A2 with 3 reads "Harbor & Söhne",
 * while A4 keeps its text "001" inline. Only C2 has the text of the shared formula; C3 and C4 name
 * it by si="0", and its relative references move with the row: C3 stands for B3*$B$5, 20 * 2 = 40.
 * The stored results agree with the formulas, down to C5: 2469 + 40 + 60 = 2569.
 */
export const SALES_ROWS = [
  '<row r="1" spans="1:3" ht="20" customHeight="1"><c r="A1" s="1" t="s"><v>0</v></c><c r="B1" s="1" t="s"><v>1</v></c><c r="C1" s="1" t="s"><v>2</v></c></row>',
  '<row r="2" spans="1:3"><c r="A2" t="s"><v>3</v></c><c r="B2" s="2"><v>1234.5</v></c><c r="C2"><f t="shared" ref="C2:C4" si="0">B2*$B$5</f><v>2469</v></c></row>',
  '<row r="3" spans="1:3"><c r="A3" t="s"><v>4</v></c><c r="B3" s="2"><v>20</v></c><c r="C3"><f t="shared" si="0"/><v>40</v></c></row>',
  '<row r="4" spans="1:3"><c r="A4" t="inlineStr"><is><t>001</t></is></c><c r="B4" s="2"><v>30</v></c><c r="C4"><f t="shared" si="0"/><v>60</v></c></row>',
  '<row r="5"><c r="B5"><v>2</v></c><c r="C5"><f>SUM(C2:C4)</f><v>2569</v></c></row>',
]

/**
 * Keys are paths inside the archive, without the leading slash that the content types need. The
 * parts depend on each other: calcChain.xml lists each cell with a formula, with i as its sheetId,
 * and s="2" in a cell picks the third xf of cellXfs. One sheet is linked by a relative target and
 * the other by an absolute one, so a reader has to resolve both. "Sales" names both a sheet and a
 * table.
 */
const PARTS = {
  '[Content_Types].xml': `<?xml version="1.0"?><Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/>${[
    ['/xl/workbook.xml', 'sheet.main'],
    ['/xl/worksheets/sheet1.xml', 'worksheet'],
    ['/xl/worksheets/sheet2.xml', 'worksheet'],
    ['/xl/sharedStrings.xml', 'sharedStrings'],
    ['/xl/styles.xml', 'styles'],
    ['/xl/tables/table1.xml', 'table'],
    ['/xl/calcChain.xml', 'calcChain'],
  ]
    .map(
      ([part, type]) =>
        `<Override PartName="${part}" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.${type}+xml"/>`,
    )
    .join('')}</Types>`,
  '_rels/.rels': relations(['officeDocument', 'xl/workbook.xml']),
  'xl/workbook.xml': `<workbook ${MAIN} ${LINKS}><sheets><sheet name="Sales" sheetId="1" r:id="rId1"/><sheet name="2024" sheetId="2" r:id="rId2"/></sheets><definedNames><definedName name="Factor">Sales!$B$5</definedName></definedNames><calcPr calcId="191029"/></workbook>`,
  'xl/_rels/workbook.xml.rels': relations(
    ['worksheet', 'worksheets/sheet1.xml'],
    ['worksheet', '/xl/worksheets/sheet2.xml'],
    ['sharedStrings', 'sharedStrings.xml'],
    ['styles', 'styles.xml'],
    ['calcChain', 'calcChain.xml'],
  ),
  'xl/worksheets/sheet1.xml': `<worksheet ${MAIN} ${LINKS}><dimension ref="A1:C5"/><sheetData>${SALES_ROWS.join('')}</sheetData><mergeCells count="2"><mergeCell ref="A3:A4"/><mergeCell ref="D4:E5"/></mergeCells><conditionalFormatting sqref="B2:B4"><cfRule type="expression" dxfId="0" priority="1"><formula>B2&gt;$B$5</formula></cfRule></conditionalFormatting><tableParts count="1"><tablePart r:id="rId1"/></tableParts></worksheet>`,
  'xl/worksheets/_rels/sheet1.xml.rels': relations(['table', '../tables/table1.xml']),
  'xl/worksheets/sheet2.xml': `<worksheet ${MAIN}><sheetData><row r="3"><c r="B3"><f>Sales!B4+B4</f><v>30</v></c><c r="D3" t="b"><v>1</v></c></row><row r="4"><c r="C4" t="e"><f>1/0</f><v>#DIV/0!</v></c></row></sheetData></worksheet>`,
  'xl/tables/table1.xml': `<table ${MAIN} id="1" name="Sales" displayName="Sales" ref="A1:C4"><autoFilter ref="A1:C4"/><tableColumns count="3"><tableColumn id="1" name="Customer"/><tableColumn id="2" name="Amount"/><tableColumn id="3" name="Total"/></tableColumns></table>`,
  'xl/sharedStrings.xml': `<sst ${MAIN} count="5" uniqueCount="5"><si><t>Customer</t></si><si><t>Amount</t></si><si><t>Total</t></si><si><r><rPr><b/></rPr><t>Harbor </t></r><r><t>&amp; Söhne</t></r></si><si><t>東京</t><rPh sb="0" eb="2"><t>トウキョウ</t></rPh></si></sst>`,
  'xl/styles.xml': `<styleSheet ${MAIN}><fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="Calibri"/></font></fonts><fills count="1"><fill><patternFill patternType="none"/></fill></fills><borders count="1"><border/></borders><cellStyleXfs count="1"><xf/></cellStyleXfs><cellXfs count="3"><xf/><xf fontId="1" applyFont="1"/><xf numFmtId="4" applyNumberFormat="1"/></cellXfs></styleSheet>`,
  'xl/calcChain.xml': `<calcChain ${MAIN}><c r="C2" i="1"/><c r="C3" i="1"/><c r="C4" i="1"/><c r="C5" i="1"/><c r="B3" i="2"/><c r="C4" i="2"/></calcChain>`,
}

/**
 * Each entry of changes replaces a whole part, or adds one if the path is new; none can be left
 * out this way. An added part still needs its own relationship, and an Override if the default for
 * its extension does not fit.
 */
export async function makeWorkbook(changes: Record<string, string> = {}): Promise<Buffer> {
  const archive = new JSZip()
  // The later spread wins, and a replaced part keeps its place in the order.
  for (const [path, text] of Object.entries({ ...PARTS, ...changes })) archive.file(path, text)
  return archive.generateAsync({ type: 'nodebuffer', compression: 'DEFLATE' })
}

/** The text of each part, by its path. A file given as text is in base64. */
export async function readParts(file: Buffer | string): Promise<Record<string, string>> {
  // Without the flag, JSZip would take a string for raw bytes instead of base64.
  const archive = await JSZip.loadAsync(file, { base64: typeof file === 'string' })
  // Archives may have entries for folders, which hold no text.
  const entries = Object.values(archive.files).filter(({ dir }) => !dir)
  // Everything is decoded as UTF-8, so a binary part would not survive. One entry that fails to
  // unpack rejects the whole call.
  return Object.fromEntries(
    await Promise.all(entries.map(async (entry) => [entry.name, await entry.async('string')])),
  )
}
