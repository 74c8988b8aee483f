/*
 * Shows one diagram either drawn or as its source, with a switch between the two. The drawing is
 * requested once here, and its result goes to both the view and the picture button, which is there
 * only in the preview.
 */
import { Code, Eye } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Plate } from '../../ui/Plate.tsx'
import { SegmentedControl } from '../../ui/RadioGroup.tsx'
import { CopyDiagramButton } from './CopyDiagramButton.tsx'
import { DiagramView } from './DiagramView.tsx'
import { useDiagram } from './use-diagram.ts'

/** A diagram in a file that is previewed: as a drawing or as its text. */
export function MermaidBlock({ code }: { code: string }) {
  const { t } = useTranslation('chat')
  // Kept outside the part that depends on the mode, so that switching to the code and back doesn't
  // unmount the hook's state.
  const diagram = useDiagram(code)
  const [mode, setMode] = useState<'preview' | 'code'>('preview')
  // When drawing fails, the preview shows the error with the source below it.
  return (
    <Plate
      kind="code"
      label={t('answer.diagram.name')}
      title="mermaid"
      actions={
        <>
          <SegmentedControl
            aria-label={t('answer.diagram.view')}
            value={mode}
            onValueChange={setMode}
            options={[
              { value: 'preview', label: t('answer.diagram.preview'), icon: <Eye /> },
              { value: 'code', label: t('answer.diagram.code'), icon: <Code /> },
            ]}
          />
          {mode === 'preview' && <CopyDiagramButton code={code} svg={diagram.svg} />}
        </>
      }
    >
      {mode === 'preview' && <DiagramView code={code} {...diagram} />}
      {(mode === 'code' || diagram.error) && <pre>{code}</pre>}
    </Plate>
  )
}
