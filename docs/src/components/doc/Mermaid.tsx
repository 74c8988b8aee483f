import mermaid from 'mermaid'
import { diagramStyle, FONT } from '../../../../src/renderer/src/components/markdown/diagrams/theme.ts'

mermaid.initialize({ startOnLoad: false, theme: 'base', themeVariables: { ...FONT, fontSize: '14px' } })

let drawn = 0

/**
 * A diagram in the colours of the page. It is drawn while the site is built: there before any script, in both themes at
 * once, and a faulty one ends the build, as does one that has nothing to say to those who do not see it.
 */
export async function Mermaid({ chart }: { chart: string }) {
  if (!/^ *accTitle:/m.test(chart)) throw new Error(`This diagram needs a line "accTitle: …":\n${chart}`)
  const { svg } = await mermaid.render(`diagram-${++drawn}`, chart.replaceAll('\\n', '\n'))
  const width = svg.match(/viewBox="0 0 ([\d.]+)/)?.[1]
  const style: Record<string, string> = {
    ...diagramStyle,
    '--mermaid-fontSize': '14px',
    '--drawn-width': `${width}px`,
  }
  // biome-ignore lint/security/noDangerouslySetInnerHtml: drawn from a text of this site
  return <div className="docs-diagram" style={style} dangerouslySetInnerHTML={{ __html: svg }} />
}
