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
}

export const FONT = { fontFamily: '"Schibsted Grotesk", sans-serif', fontSize: '13px' }

export const diagramStyle: Record<string, string> = {
  '--mermaid-fontFamily': 'var(--font-sans)',
  '--mermaid-fontSize': FONT.fontSize,
  ...Object.fromEntries(
    Object.entries(COLOURS).map(([name, colour]) => [`--mermaid-${name}`, `var(--color-${colour})`]),
  ),
}
