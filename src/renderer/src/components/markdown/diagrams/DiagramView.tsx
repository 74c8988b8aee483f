import { useTranslation } from 'react-i18next'
import './diagram.css'
import { diagramStyle } from './theme.ts'
import type { Diagram } from './use-diagram.ts'

export function DiagramView({ svg, error }: Diagram) {
  const { t } = useTranslation('chat')
  if (error) {
    return (
      <div className="diagram-error">
        <b>{t('answer.diagram.failed')}</b>
        {error}
      </div>
    )
  }
  if (!svg) return <p className="diagram-note">{t('answer.diagram.rendering')}</p>
  const [, width = 0] = /viewBox="\S+ \S+ ([\d.]+)/.exec(svg) ?? []
  const style: Record<string, string> = { ...diagramStyle, '--drawn-width': `${width}px` }
  // biome-ignore lint/security/noDangerouslySetInnerHtml: useDiagram has cleaned it
  return <div className="diagram" style={style} dangerouslySetInnerHTML={{ __html: svg }} />
}
