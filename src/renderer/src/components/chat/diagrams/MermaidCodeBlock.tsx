/*
 * Turns a diagram's source into a drawing through one hook and shows it in a plate. The picture
 * button gets both the source and the svg, because it falls back to the source as text.
 */
import { CopyButton } from '../../ui/CopyButton.tsx'
import { Plate } from '../../ui/Plate.tsx'
import { CopyDiagramButton } from './CopyDiagramButton.tsx'
import { DiagramView } from './DiagramView.tsx'
import { useDiagram } from './use-diagram.ts'

/** A diagram in an answer. */
export function MermaidCodeBlock({ code }: { code: string }) {
  const diagram = useDiagram(code)
  return (
    <Plate
      kind="code"
      title="mermaid"
      actions={
        <>
          <CopyDiagramButton code={code} svg={diagram.svg} />
          <CopyButton text={code} />
        </>
      }
    >
      <DiagramView {...diagram} />
    </Plate>
  )
}
