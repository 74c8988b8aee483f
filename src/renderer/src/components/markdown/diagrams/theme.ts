/**
 * A diagram takes its colours from variables, and those from the page's: it turns light or dark with the page,
 * without being drawn again.
 */
const COLOURS: Record<string, string> = {
  background: 'canvas',
  textColor: 'ink',
  titleColor: 'ink',
  lineColor: 'control',
  arrowheadColor: 'control',
  primaryColor: 'surface',
  primaryTextColor: 'ink',
  primaryBorderColor: 'line-strong',
  secondaryColor: 'accent-soft',
  secondaryTextColor: 'ink',
  secondaryBorderColor: 'line-strong',
  tertiaryColor: 'canvas',
  tertiaryTextColor: 'ink',
  tertiaryBorderColor: 'line-strong',
  mainBkg: 'surface',
  secondBkg: 'accent-soft',
  nodeBorder: 'control',
  nodeTextColor: 'ink',
  clusterBkg: 'canvas',
  clusterBorder: 'line-strong',
  edgeLabelBackground: 'sunken',
  flowchartEdgeLabelBackground: 'sunken',
  flowchartEdgeLabelColor: 'ink-soft',
  actorBkg: 'surface',
  actorBorder: 'control',
  actorTextColor: 'ink',
  actorLineColor: 'line-strong',
  signalColor: 'ink-soft',
  signalTextColor: 'ink',
  labelBoxBkgColor: 'surface',
  labelBoxBorderColor: 'line-strong',
  labelTextColor: 'ink',
  loopTextColor: 'ink',
  noteBkgColor: 'warning-soft',
  noteBorderColor: 'line-strong',
  noteTextColor: 'ink',
  relationColor: 'ink-soft',
  relationLabelColor: 'ink',
  rowOdd: 'surface',
  rowEven: 'canvas',
  erRowOddTextColor: 'ink',
  erRowEvenTextColor: 'ink',
  erMarkerFill: 'sunken',
  taskBkgColor: 'accent-soft',
  taskBorderColor: 'accent',
  taskTextColor: 'ink',
  taskTextDarkColor: 'ink',
  taskTextOutsideColor: 'ink',
  activeTaskBkgColor: 'info-soft',
  activeTaskBorderColor: 'info',
  doneTaskBkgColor: 'line',
  doneTaskBorderColor: 'control',
  critBkgColor: 'danger-soft',
  critBorderColor: 'danger',
  critTextColor: 'ink',
  sectionBkgColor: 'hover',
  sectionBkgColor2: 'hover',
  altSectionBkgColor: 'sunken',
  excludeBkgColor: 'hover',
  gridColor: 'line',
  todayLineColor: 'danger',
  pieStrokeColor: 'sunken',
  pieOuterStrokeColor: 'line-strong',
}

/**
 * The colours for the parts of a chart, each unlike the next. They are drawn into the chart, so the same ones have to serve
 * a light and a dark page.
 */
const SERIES = ['#61c6d1', '#dbaa70', '#b8a8eb', '#8ec58f', '#eb9c96', '#8bb7f0', '#b8ba71', '#e09cc2']
const ON_SERIES = '#21231c'

/** Names the colours of one kind as Mermaid does, by number. It knows `count` of them. */
const repeat = (count: number, colours: string[], nameOf: (index: number) => string) =>
  Object.fromEntries(
    Array.from({ length: count }, (_, index) => [nameOf(index), colours[index % colours.length]]),
  )

export const FONT = { fontFamily: '"Schibsted Grotesk", sans-serif', fontSize: '13px' }

export const DRAWN_COLOURS = {
  ...repeat(12, SERIES, (index) => `cScale${index}`),
  ...repeat(12, [ON_SERIES], (index) => `cScaleLabel${index}`),
  ...repeat(8, SERIES, (index) => `git${index}`),
  ...repeat(8, [ON_SERIES], (index) => `gitBranchLabel${index}`),
  ...repeat(12, SERIES, (index) => `pie${index + 1}`),
  pieSectionTextColor: ON_SERIES,
  xyChart: { plotColorPalette: SERIES.join(',') },
}

export const diagramStyle: Record<string, string> = {
  '--mermaid-fontFamily': 'var(--font-sans)',
  '--mermaid-fontSize': FONT.fontSize,
  ...Object.fromEntries(
    Object.entries(COLOURS).map(([name, colour]) => [`--mermaid-${name}`, `var(--color-${colour})`]),
  ),
}
