import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { drawDiagram } from './draw-diagram.ts'

export interface Diagram {
  /** Cleaned markup; the earlier drawing stays until the next one is there. */
  svg: string
  error: string
}

const NOTHING: Diagram = { svg: '', error: '' }

export function useDiagram(code: string): Diagram {
  const { t } = useTranslation('chat')
  const tooLong = t('answer.diagram.tooLong')
  const [diagram, setDiagram] = useState(NOTHING)

  useEffect(() => {
    const source = code.trim()
    if (!source) {
      setDiagram(NOTHING)
      return
    }
    let isGone = false
    const stop = drawDiagram(source, {
      async onAnswer(drawn) {
        // The cleaning comes with the first diagram.
        const { cleanDiagram } = await import('./clean-diagram.ts')
        if (isGone) return
        setDiagram(
          'svg' in drawn ? { svg: cleanDiagram(drawn.svg), error: '' } : { svg: '', error: drawn.error },
        )
      },
      onSilence: () => setDiagram({ svg: '', error: tooLong }),
    })
    return () => {
      isGone = true
      stop()
    }
  }, [code, tooLong])
  return diagram
}
