/** Puts a chart beside the rows of a sheet. It follows them when they change. */
import { toColumn } from './shared/cells.mjs'
import { Refusal } from './shared/command-line.mjs'
import { escapeXml, find, findAll } from './shared/xml.mjs'

const SPACES =
  'xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"'
const COLOURS = ['2F6DB5', 'E07B39', '3C9D6B', 'B0489B', 'C9A227', '6B7280']
/**
 * Columns and bars are the same kind of chart in the file format; only "barDir" tells them apart.
 */
const TYPES = { column: 'bar', bar: 'bar', line: 'line', pie: 'pie' }

/**
 * "first" and "last" are the rows of the figures, counted from 1, and "formats" holds one entry
 * per column, starting with A. All refusals come before the first write, so a refused chart leaves
 * the workbook as it was.
 */
export function drawChart(
  office,
  sheet,
  { type = 'column', title = '', labels = 'A', values, first, last, hasHeads, formats = [] },
) {
  // One column may come as plain text: "C" becomes ["C"], and a list stays as it is.
  const columns = [values ?? 'B'].flat()
  if (!TYPES[type]) throw new Refusal(`A chart can be ${Object.keys(TYPES).join(', ')}, but not "${type}".`)
  if (type === 'pie' && columns.length > 1)
    throw new Refusal('A pie shows one column of figures: name one in "values", or make a column chart.')
  if ([labels, ...columns].some((letters) => !/^[A-Z]{1,3}$/i.test(letters))) {
    throw new Refusal('A chart names its columns by their letters: "labels": "A", "values": ["B", "C"].')
  }
  // A quote within a quoted sheet name is doubled: "Year's plan" becomes 'Year''s plan'.
  const name = `'${sheet.name.replaceAll("'", "''")}'`
  // With rows 2 to 9, "b" gives $B$2:$B$9 behind the name of the sheet. The dollar signs keep the
  // reference absolute, and the escaping covers names with "&".
  const range = (letters, top = first, bottom = last) =>
    escapeXml(`${name}!$${letters.toUpperCase()}$${top}:$${letters.toUpperCase()}$${bottom}`)
  const paint = (colour) => `<a:solidFill><a:srgbClr val="${colour}"/></a:solidFill>`
  const series = columns.map((letters, index) => {
    const colour = COLOURS[index % COLOURS.length]
    // A pie has one series, so its colours are set slice by slice, for 60 slices at most. The
    // others get one colour per series, and the seventh starts again with the first.
    const look =
      type === 'line'
        ? `<c:spPr><a:ln w="28575" cap="rnd">${paint(colour)}<a:round/></a:ln></c:spPr><c:marker><c:symbol val="none"/></c:marker>`
        : type === 'pie'
          ? Array.from(
              { length: Math.min(60, last - first + 1) },
              (_, slice) =>
                `<c:dPt><c:idx val="${slice}"/><c:bubble3D val="0"/><c:spPr>${paint(COLOURS[slice % COLOURS.length])}</c:spPr></c:dPt>`,
            ).join('')
          : `<c:spPr>${paint(colour)}</c:spPr><c:invertIfNegative val="0"/>`
    // The name of a series is a single cell: "$B$1:$B$1" is cut at the colon to "$B$1". Sheet
    // names cannot contain a colon, so the cut never falls within one.
    const head = hasHeads
      ? `<c:tx><c:strRef><c:f>${range(letters, 1, 1).replace(/:.*$/, '')}</c:f></c:strRef></c:tx>`
      : ''
    const percents =
      type === 'pie'
        ? '<c:dLbls><c:showLegendKey val="0"/><c:showVal val="0"/><c:showCatName val="0"/><c:showSerName val="0"/><c:showPercent val="1"/><c:showBubbleSize val="0"/></c:dLbls>'
        : ''
    // The format prescribes this order of elements: name, look, labels, categories, values, and
    // "smooth" last.
    return `<c:ser><c:idx val="${index}"/><c:order val="${index}"/>${head}${look}${percents}<c:cat><c:strRef><c:f>${range(labels)}</c:f></c:strRef></c:cat><c:val><c:numRef><c:f>${range(letters)}</c:f></c:numRef></c:val>${type === 'line' ? '<c:smooth val="0"/>' : ''}</c:ser>`
  })
  // These numbers tie the plot to the two axes declared in "scales". A pie has neither.
  const axes = '<c:axId val="1"/><c:axId val="2"/>'
  const plot = {
    bar: `<c:barChart><c:barDir val="${type === 'bar' ? 'bar' : 'col'}"/><c:grouping val="clustered"/><c:varyColors val="0"/>${series.join('')}<c:gapWidth val="60"/>${axes}</c:barChart>`,
    line: `<c:lineChart><c:grouping val="standard"/><c:varyColors val="0"/>${series.join('')}<c:marker val="1"/>${axes}</c:lineChart>`,
    pie: `<c:pieChart><c:varyColors val="1"/>${series.join('')}</c:pieChart>`,
  }[TYPES[type]]
  const line = `<c:spPr><a:ln w="9525">${paint('D5DBE3')}</a:ln></c:spPr>`
  // Whether the scale shows plain amounts. Large ones get no decimals there: cents say nothing on a scale that goes on for
  // thousands.
  const isPlain = !/[%hmyd]|percent|date|time/i.test(
    formats[toColumn(columns[0]) - 1]?.replace('money', '') ?? '',
  )
  // From 20 upwards and from -20 downwards the scale shows whole numbers, so 1500 reads "1,500",
  // while 0.5 between them keeps its decimals.
  const marks = isPlain
    ? '<c:numFmt formatCode="[&gt;=20]#,##0;[&lt;=-20]-#,##0;General" sourceLinked="0"/>'
    : ''
  // Lying bars swap the sides: categories go to the left and figures to the bottom.
  const [across, up] = type === 'bar' ? ['l', 'b'] : ['b', 'l']
  // Categories count from the bottom up on a lying chart, so "maxMin" turns them round to put the
  // first row on top. That would move the figures to the upper edge as well, and crossing at "max"
  // brings them back down. Labels at "low" stay at the edge of the plot even where values are
  // negative.
  const scales =
    type === 'pie'
      ? ''
      : `<c:catAx><c:axId val="1"/><c:scaling><c:orientation val="${type === 'bar' ? 'maxMin' : 'minMax'}"/></c:scaling><c:delete val="0"/><c:axPos val="${across}"/><c:majorTickMark val="none"/><c:minorTickMark val="none"/><c:tickLblPos val="low"/>${line}<c:crossAx val="2"/></c:catAx><c:valAx><c:axId val="2"/><c:scaling><c:orientation val="minMax"/></c:scaling><c:delete val="0"/><c:axPos val="${up}"/><c:majorGridlines>${line}</c:majorGridlines>${marks}<c:majorTickMark val="none"/><c:minorTickMark val="none"/><c:tickLblPos val="nextTo"/><c:crossAx val="1"/><c:crosses val="${type === 'bar' ? 'max' : 'autoZero'}"/></c:valAx>`
  const heading = title
    ? `<c:title><c:tx><c:rich><a:bodyPr/><a:p><a:pPr><a:defRPr sz="1400" b="1"/></a:pPr><a:r><a:rPr lang="en-US" sz="1400" b="1"/><a:t>${escapeXml(title)}</a:t></a:r></a:p></c:rich></c:tx><c:overlay val="0"/></c:title>`
    : ''
  const legend =
    columns.length > 1 || type === 'pie'
      ? '<c:legend><c:legendPos val="b"/><c:overlay val="0"/></c:legend>'
      : ''

  // Both parts share one number, so it must be free for both: with chart1 and drawing2 taken, the
  // new ones get 3.
  let number = 1
  while (office.has(`xl/charts/chart${number}.xml`) || office.has(`xl/drawings/drawing${number}.xml`))
    number += 1
  const [chart, drawing] = [`xl/charts/chart${number}.xml`, `xl/drawings/drawing${number}.xml`]
  // Without a title, "autoTitleDeleted" is 1, as programs may otherwise show the name of a single
  // series as the heading.
  office.write(
    chart,
    `<c:chartSpace ${SPACES}><c:roundedCorners val="0"/><c:chart>${heading}<c:autoTitleDeleted val="${title ? 0 : 1}"/><c:plotArea><c:layout/>${plot}${scales}</c:plotArea>${legend}<c:plotVisOnly val="1"/><c:dispBlanksAs val="gap"/></c:chart></c:chartSpace>`,
  )
  office.declarePart(chart, 'application/vnd.openxmlformats-officedocument.drawingml.chart+xml')
  // The drawing refers to the chart by this id, so the relation has to exist before the text of
  // the drawing is put together.
  const id = office.relate(drawing, 'chart', chart)
  // The last column in use, counted from 1. The anchor counts from 0, so "width + 1" leaves one
  // column free: with C as the last, 3 gives 4, which is E.
  const width = Math.max(
    toColumn(labels),
    ...columns.map(toColumn),
    findAll(find(sheet.root, 'cols'), 'col').length,
  )
  office.write(
    drawing,
    `<xdr:wsDr xmlns:xdr="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing" ${SPACES}><xdr:oneCellAnchor><xdr:from><xdr:col>${width + 1}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>1</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:from><xdr:ext cx="5760000" cy="3400000"/><xdr:graphicFrame macro=""><xdr:nvGraphicFramePr><xdr:cNvPr id="2" name="Chart 1" descr="${escapeXml(title)}"/><xdr:cNvGraphicFramePr/></xdr:nvGraphicFramePr><xdr:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/></xdr:xfrm><a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/chart"><c:chart r:id="${id}"/></a:graphicData></a:graphic></xdr:graphicFrame><xdr:clientData/></xdr:oneCellAnchor></xdr:wsDr>`,
  )
  office.declarePart(drawing, 'application/vnd.openxmlformats-officedocument.drawing+xml')
  // The last link of the chain: the sheet points to the drawing, and the drawing to the chart.
  // This changes the tree of the sheet in memory and does not write its part.
  sheet.root.children.push({
    name: 'drawing',
    attributes: { 'r:id': office.relate(sheet.part, 'drawing', drawing) },
    children: [],
  })
}
