import { useTranslation } from 'react-i18next'
import './diagram.css'
import { diagramStyle } from './theme.ts'
import type { Diagram } from './use-diagram.ts'

interface DiagramViewProps extends Diagram {
  code: string
}

export function DiagramView({ code, svg, error }: DiagramViewProps) {
  const { t } = useTranslation('chat')
  if (error) {
    return (
      <div className="diagram-error">
        <b>{t('answer.diagram.failed')}</b>
        {error}
      </div>
    )
  }
  if (!svg) {
    // Until the diagram is drawn its place is as high as its text, which has stood there while it was written.
    const style: Record<string, string> = { '--lines': String(code.split('\n').length) }
    return (
      <p className="diagram-note" style={style}>
        {t('answer.diagram.rendering')}
      </p>
    )
  }
  const [, width = 0] = /viewBox="\S+ \S+ ([\d.]+)/.exec(svg) ?? []
  const style: Record<string, string> = { ...diagramStyle, '--drawn-width': `${width}px` }
  // biome-ignore lint/security/noDangerouslySetInnerHtml: useDiagram has cleaned it
  return <div className="diagram" style={style} dangerouslySetInnerHTML={{ __html: svg }} />
}
