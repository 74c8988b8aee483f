/** A chart as a drawing: quiet lines, figures where they can be read, and colours that can be told apart. */
import { Refusal } from './shared/command-line.mjs'
import { countWidth } from './shared/text-width.mjs'
import { escapeXml } from './shared/xml.mjs'

const COLOURS = ['#2f6db5', '#e07b39', '#3c9d6b', '#b0489b', '#c9a227', '#6b7280', '#5bb5c9', '#a0522d']
const [WIDTH, HEIGHT] = [900, 500]
const FONT = "'Segoe UI','Helvetica Neue','Noto Sans','Noto Sans CJK SC','Microsoft YaHei',sans-serif"

/**
 * Only `content` is escaped here. The other values go into the attributes as they are, and `x` and
 * `y` must be numbers, since `toFixed` fails on anything else.
 */
const text = (x, y, content, { anchor = 'start', size = 13, colour = '#4b5563', weight = 400 } = {}) =>
  `<text x="${x.toFixed(1)}" y="${y.toFixed(1)}" text-anchor="${anchor}" font-size="${size}" fill="${colour}" font-weight="${weight}">${escapeXml(content)}</text>`

/**
 * Picks a drawing function by `type`, gives it the space that title and legend leave, and wraps
 * its markup in one SVG. The drawing functions may refuse as well, so a caller has to expect a
 * `Refusal` from any of them.
 */
export function drawChart({ type = 'column', title, unit = '', labels, series }) {
  const draw = { column: drawColumns, stacked: drawColumns, bar: drawBars, line: drawLines, pie: drawPie }[
    type
  ]
  if (!draw) throw new Refusal(`A chart can be column, bar, stacked, line or pie, but not "${type}".`)
  if (!series.length) throw new Refusal('There are no figures beside the names.')
  const top = title ? 62 : 24
  const hasLegend = series.length > 1 && type !== 'pie'
  // Bars lie one below the other, so their chart grows with the figures: 10 names with 2 series
  // under a title need 62 + 70 + 10 * (12 + 40) = 652. All other types keep the fixed height.
  const height = type === 'bar' ? Math.max(260, top + 70 + labels.length * (12 + 20 * series.length)) : HEIGHT
  const area = { left: 24, top: top + (hasLegend ? 26 : 0), right: WIDTH - 24, bottom: height - 24 }
  // Small figures keep more decimals: 3.14159 becomes "3.14", 56.78 becomes "56.8" and 12345.6
  // becomes "12,346". A unit that begins with % or ° follows at once, others after a space, which
  // `drawColumns` relies on when it cuts the unit off.
  const show = (value) =>
    `${value.toLocaleString('en-US', { maximumFractionDigits: Math.abs(value) < 10 ? 2 : Math.abs(value) < 1000 ? 1 : 0 })}${unit && (/^[%°]/.test(unit) ? unit : ` ${unit}`)}`
  // A missing title or legend leaves a falsy entry, which is filtered out when the parts are
  // joined.
  const parts = [
    title && text(24, 36, title, { size: 20, colour: '#1f2937', weight: 600 }),
    hasLegend && drawLegend(series, top),
  ]
  parts.push(draw({ labels, series, area, show, isStacked: type === 'stacked' }))
  return {
    width: WIDTH,
    height,
    svg: `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${height}" viewBox="0 0 ${WIDTH} ${height}" font-family="${FONT}"><rect width="100%" height="100%" fill="#fff"/>${parts.filter(Boolean).join('')}</svg>`,
  }
}

function drawLegend(series, top) {
  let x = 24
  return series
    .map(({ name }, index) => {
      const place = x
      // The next entry moves on by the width of this name, so a name that counts 10 takes 115: the
      // text, the square and a gap.
      x += countWidth(name) * 7.5 + 40
      return `<rect x="${place}" y="${top - 6}" width="12" height="12" rx="2" fill="${COLOURS[index % COLOURS.length]}"/>${text(place + 18, top + 5, name)}`
    })
    .join('')
}

/** Round steps that hold all values. Bars begin at 0, or their lengths would lie. */
function findScale(values, startsAtZero) {
  const [least, most] = [
    Math.min(...values, ...(startsAtZero ? [0] : [])),
    Math.max(...values, ...(startsAtZero ? [0] : [])),
  ]
  // Equal values have no span, so their own size stands in for it, or 1 if all are 0. Otherwise
  // the logarithm below would be taken of 0.
  const span = most - least || Math.abs(most) || 1
  const power = 10 ** Math.floor(Math.log10(span / 5))
  // Takes the smallest round step that needs at most 6 intervals. For 0 to 47 the power is 1, and
  // 47 / 5 is still too many, so the step is 10 and the axis ends at 50. The factor 10 fits in any
  // case, so a step is found.
  const step = [1, 2, 2.5, 5, 10].map((factor) => factor * power).find((each) => span / each <= 6)
  // An upper end of 0 becomes one step. Figures that are all 0 thus get an axis with a height, and
  // negative ones get one step of room above the zero line.
  const [low, high] = [Math.floor(least / step) * step, Math.ceil(most / step) * step || step]
  // Rounding the count makes up for quotients such as 0.6 / 0.2, which is slightly less than 3,
  // and `toPrecision` removes stray digits from the marks.
  const marks = Array.from({ length: Math.round((high - low) / step) + 1 }, (_, index) =>
    Number((low + index * step).toPrecision(12)),
  )
  // A line through a single value such as 5 has both ends at 5. The upper one is raised by a step,
  // since the drawing functions divide by `high - low`.
  return { low, high: high === low ? low + step : high, marks }
}

const known = (series) => series.flatMap(({ values }) => values).filter((value) => value !== null)

function drawGrid({ left, right, top, bottom }, { low, high, marks }, show) {
  // SVG counts y downwards, so `low` lies at `bottom` and `high` at `top`. The function is handed
  // back so that shapes use the same scale as the grid.
  const y = (value) => bottom - ((value - low) / (high - low)) * (bottom - top)
  const lines = marks.map((mark) => {
    const colour = mark === 0 ? '#9ca3af' : '#e5e7eb'
    return `<line x1="${left}" x2="${right}" y1="${y(mark)}" y2="${y(mark)}" stroke="${colour}"/>${text(left - 8, y(mark) + 4, show(mark), { anchor: 'end', size: 12 })}`
  })
  return { y, grid: lines.join('') }
}

/**
 * Leaves room for the longest figure at the left, and for the names below, which are turned when they are too long to stand
 * side by side.
 */
function makeRoom(area, scale, labels, show) {
  const left = area.left + Math.max(...scale.marks.map((mark) => countWidth(show(mark)))) * 7 + 8
  const each = (area.right - left) / labels.length
  const longest = Math.max(...labels.map(countWidth)) * 7
  const isTurned = longest > each - 6
  // Turned names need about 16 pixels each. With 5 pixels per place, only each fourth name is
  // written.
  const every = isTurned ? Math.max(1, Math.ceil(16 / each)) : 1
  // The result serves `drawGrid` as its area and `drawNames` as its layout. Turned names take
  // height by their length, but at most 110, so that the chart keeps its space.
  return {
    left,
    right: area.right,
    top: area.top + 14,
    bottom: area.bottom - (isTurned ? Math.min(110, longest * 0.6 + 14) : 24),
    each,
    isTurned,
    every,
  }
}

const drawNames = (labels, { left, bottom, each, isTurned, every }) =>
  labels
    .map((label, index) => {
      if (index % every) return ''
      const x = left + each * (index + 0.5)
      if (!isTurned) return text(x, bottom + 20, label, { anchor: 'middle' })
      const short = countWidth(label) > 24 ? `${label.slice(0, 22)}…` : label
      // The name ends at the middle of its place and is turned around that end, so it rises from
      // the lower left towards its column or point.
      return `<g transform="translate(${x + 4} ${bottom + 14}) rotate(-38)">${text(0, 0, short, { anchor: 'end', size: 12 })}</g>`
    })
    .join('')

function drawColumns({ labels, series, area, show, isStacked }) {
  // Stacked columns grow from 0 in both directions, so the scale needs two sums for each name: 5,
  // -3 and 4 give 9 and -3. A plain total of 6 would be too low for the upper heap.
  const sums = labels.flatMap((_, index) => {
    const values = series.map(({ values }) => values[index] ?? 0)
    return [1, -1].map((sign) =>
      values.filter((value) => value * sign > 0).reduce((sum, value) => sum + value, 0),
    )
  })
  const scale = findScale(isStacked ? sums : known(series), true)
  const room = makeRoom(area, scale, labels, show)
  const { y, grid } = drawGrid(room, scale, show)
  const width = Math.min(70, (room.each * 0.72) / (isStacked ? 1 : series.length))
  const hasFigures = !isStacked && width > 26 && labels.length * series.length <= 24
  const shapes = labels.map((_, index) => {
    // Each name starts with fresh heaps, one above and one below 0. A value of 0 counts for the
    // upper one.
    const heap = { 1: 0, [-1]: 0 }
    return series.map(({ values }, place) => {
      const value = values[index]
      if (value === null) return ''
      // The start has to be read before the heap grows: 5, -3 and 4 are drawn from 0 to 5, from 0
      // to -3 and from 5 to 9.
      const start = isStacked ? heap[Math.sign(value) || 1] : 0
      if (isStacked) heap[Math.sign(value) || 1] += value
      // Stacked columns share the middle of their place, while others stand side by side around
      // it: two of width 30 around 100 begin at 70 and 100.
      const x =
        room.left +
        room.each * (index + 0.5) -
        (isStacked ? width / 2 : (width * series.length) / 2 - place * width)
      // These are pixels, so `high` is the smaller number. Sorting them keeps the height of the
      // rectangle from being negative for values below 0.
      const [high, low] = [Math.min(y(start), y(start + value)), Math.max(y(start), y(start + value))]
      // The unit is cut off after its space, so "12 kg" becomes "12", while "12%" stays whole. The
      // axis still shows the unit.
      const figure = hasFigures
        ? text(x + width / 2, value < 0 ? low + 15 : high - 5, show(value).replace(/ .*/, ''), {
            anchor: 'middle',
            size: 12,
          })
        : ''
      return `<rect x="${x + 1}" y="${high}" width="${Math.max(1, width - 2)}" height="${low - high}" fill="${COLOURS[place % COLOURS.length]}"/>${figure}`
    })
  })
  return grid + shapes.flat().join('') + drawNames(labels, room)
}

function drawBars({ labels, series, area, show }) {
  const { low, high } = findScale(known(series), true)
  const left = area.left + Math.min(320, Math.max(...labels.map(countWidth)) * 7.2 + 12)
  // Keeps room at the right for the figure beside the longest bar.
  const right = area.right - 90
  const each = (area.bottom - area.top) / labels.length
  const width = Math.min(28, (each * 0.78) / series.length)
  const x = (value) => left + ((value - low) / (high - low)) * (right - left)
  return labels
    .map((label, index) => {
      const middle = area.top + each * (index + 0.5)
      const bars = series.map(({ values }, place) => {
        const value = values[index]
        if (value === null) return ''
        const top = middle - (width * series.length) / 2 + place * width
        // A negative bar runs from its value to the zero line, so its figure stands to the right
        // of that line.
        const [start, end] = [Math.min(x(0), x(value)), Math.max(x(0), x(value))]
        return `<rect x="${start}" y="${top + 1}" width="${end - start}" height="${width - 2}" fill="${COLOURS[place % COLOURS.length]}"/>${text(end + 6, top + width / 2 + 4, show(value), { size: 12 })}`
      })
      return (
        text(left - 10, middle + 4, label.length > 44 ? `${label.slice(0, 42)}…` : label, { anchor: 'end' }) +
        bars.join('')
      )
    })
    .join('')
}

function drawLines({ labels, series, area, show }) {
  // The axis need not begin at 0 here, since a line is read by its course and not by the length of
  // a shape.
  const scale = findScale(known(series), false)
  const room = makeRoom(area, scale, labels, show)
  const { y, grid } = drawGrid(room, scale, show)
  const x = (index) => room.left + room.each * (index + 0.5)
  const lines = series.map(({ values }, place) => {
    const colour = COLOURS[place % COLOURS.length]
    // Where a value is missing, the line is broken.
    const path = values
      .map((value, index) =>
        value === null
          ? ''
          : `${index && values[index - 1] !== null ? 'L' : 'M'}${x(index).toFixed(1)} ${y(value).toFixed(1)}`,
      )
      .join('')
    // Beyond 40 names the dots would crowd the line. Below that they also show a value between two
    // gaps, whose path is a mere move and draws nothing.
    const dots =
      labels.length > 40
        ? []
        : values.map((value, index) =>
            value === null ? '' : `<circle cx="${x(index)}" cy="${y(value)}" r="3" fill="${colour}"/>`,
          )
    return `<path d="${path}" fill="none" stroke="${colour}" stroke-width="2.5" stroke-linejoin="round"/>${dots.join('')}`
  })
  return grid + lines.join('') + drawNames(labels, room)
}

function drawPie({ labels, series, area, show }) {
  if (series.length > 1)
    throw new Refusal(
      `A pie shows one column of figures, and these are ${series.length}: ${series.map(({ name }) => name).join(', ')}. Leave one in the file, or use a stacked or column chart.`,
    )
  const values = series[0].values.map((value) => value ?? 0)
  const total = values.reduce((sum, value) => sum + value, 0)
  if (values.some((value) => value < 0) || !total)
    throw new Refusal('A pie shows parts of a whole: it needs figures above 0. Use a column chart.')
  if (labels.length > 8)
    throw new Refusal(
      'A pie with more than 8 parts cannot be read. Sum up the smallest ones, or use a bar chart.',
    )
  const radius = (area.bottom - area.top) / 2 - 6
  const [centerX, centerY] = [area.left + radius + 60, (area.top + area.bottom) / 2]
  // Starts at the top. As y grows downwards, increasing angles run clockwise, which the sweep flag
  // 1 of the arcs matches.
  let angle = -Math.PI / 2
  const parts = values.map((value, index) => {
    const start = angle
    angle += (value / total) * Math.PI * 2
    const point = (each) =>
      `${(centerX + Math.cos(each) * radius).toFixed(2)} ${(centerY + Math.sin(each) * radius).toFixed(2)}`
    const colour = COLOURS[index % COLOURS.length]
    // An arc that ends where it starts draws nothing, so a part that is the whole becomes a
    // circle. Parts of more than half a turn need the large arc flag, or the smaller arc would be
    // drawn.
    const shape =
      value === total
        ? `<circle cx="${centerX}" cy="${centerY}" r="${radius}" fill="${colour}"/>`
        : `<path d="M${centerX} ${centerY}L${point(start)}A${radius} ${radius} 0 ${angle - start > Math.PI ? 1 : 0} 1 ${point(angle)}Z" fill="${colour}" stroke="#fff" stroke-width="2"/>`
    // The entries stand 48 apart and are centred on the pie as a group.
    const y = centerY - (labels.length - 1) * 24 + index * 48 - 8
    const x = centerX + radius + 70
    const label = countWidth(labels[index]) > 36 ? `${labels[index].slice(0, 33)}…` : labels[index]
    // Each percentage is rounded by itself, so three equal parts show 33 % each and add up to 99.
    return `${shape}<rect x="${x}" y="${y - 8}" width="14" height="14" rx="2" fill="${colour}"/>${text(x + 24, y + 4, label, { size: 15, colour: '#1f2937' })}${text(x + 24, y + 23, `${show(value)} (${Math.round((value / total) * 100)} %)`)}`
  })
  return parts.join('')
}
