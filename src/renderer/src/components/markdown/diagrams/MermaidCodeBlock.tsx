/*
 * Shows a diagram with two ways to copy it, as a picture or as its source, without a switch to the
 * code.
 */
import { useTranslation } from 'react-i18next'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { Plate } from '../../ui/Plate.tsx'
import { CopyDiagramButton } from './CopyDiagramButton.tsx'
import { DiagramView } from './DiagramView.tsx'
import { useDiagram } from './use-diagram.ts'

/** A diagram in an answer. */
export function MermaidCodeBlock({ code }: { code: string }) {
  const { t } = useTranslation('chat')
  // One result feeds both view and button. While `svg` is empty the picture button is disabled,
  // but the source can still be copied.
  const diagram = useDiagram(code)
  return (
    <Plate
      kind="code"
      label={t('answer.diagram.name')}
      title="mermaid"
      actions={
        <>
          <CopyDiagramButton code={code} svg={diagram.svg} />
          <CopyButton text={code} />
        </>
      }
    >
      <DiagramView code={code} {...diagram} />
    </Plate>
  )
}
