import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { forgetOldest } from '#shared/forget-oldest.ts'
import { drawDiagram } from './draw-diagram.ts'

export interface Diagram {
  /** Cleaned markup; the earlier drawing stays until the next one is there. */
  svg: string
  error: string
}

const NOTHING: Diagram = { svg: '', error: '' }

/**
 * The last diagrams by their source. Drawn anew, they would push the text of a conversation each time that it comes back.
 */
const drawings = new Map<string, Diagram>()
const MOST_KEPT = 20

export function useDiagram(code: string): Diagram {
  const { t } = useTranslation('chat')
  const tooLong = t('answer.diagram.tooLong')
  const source = code.trim()
  const [diagram, setDiagram] = useState(() => drawings.get(source) ?? NOTHING)

  useEffect(() => {
    const known = source ? drawings.get(source) : NOTHING
    if (known) {
      setDiagram(known)
      return
    }
    let isGone = false
    const stop = drawDiagram(source, {
      async onAnswer(drawn) {
        // The code that cleans diagrams is loaded with the first one.
        const { cleanDiagram } = await import('./clean-diagram.ts')
        if (isGone) return
        if ('error' in drawn) {
          setDiagram({ svg: '', error: drawn.error })
          return
        }
        const diagram = { svg: cleanDiagram(drawn.svg), error: '' }
        drawings.set(source, diagram)
        forgetOldest(drawings, MOST_KEPT)
        setDiagram(diagram)
      },
      onSilence: () => setDiagram({ svg: '', error: tooLong }),
    })
    return () => {
      isGone = true
      stop()
    }
  }, [source, tooLong])
  return diagram
}
