/*
 * Draws the foot of both translation modes, with buttons to start, stop or continue. Start and
 * stop share one place, chosen by whether a translation runs. Continuing calls the same function
 * as starting, with a second argument that says to go on.
 */
import { Square } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { canGoOn, stopTranslation, translate } from '../../lib/translate/translate.ts'
import { useTranslateStore } from '../../stores/translate-store.ts'
import { Button } from '../ui/Button.tsx'
import { mayRead } from './may-read.ts'

/** At the foot: the button that starts a translation, and stops it. */
export function RunBar({ icon }: { icon: ReactNode }) {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  const isTranslating = useTranslateStore((state) => state.isTranslating)
  // Spaces and line breaks alone count as blank, so a text of just those leaves the start button
  // disabled.
  const isBlank = useTranslateStore((state) => !/\S/.test(state.sourceText))
  const isBegun = useTranslateStore(canGoOn)
  return (
    <footer>
      <span className="truncate">{t('aiOnlyNotice')}</span>
      {isBegun && (
        <Button className="ml-auto" onClick={() => void translate(mayRead, true)}>
          {t('goOn')}
        </Button>
      )}
      {isTranslating ? (
        <Button variant="stop" icon={<Square aria-hidden />} onClick={stopTranslation}>
          {t('stop')}
        </Button>
      ) : (
        <Button variant="primary" icon={icon} disabled={isBlank} onClick={() => void translate(mayRead)}>
          {t('translate')}
        </Button>
      )}
    </footer>
  )
}
