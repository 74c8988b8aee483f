/*
 * Shows an answer as preformatted text on a plate and runs it through `shortenText` while it is
 * folded. The copy button gets the full output, whatever is on screen. One state flag, which
 * starts out folded, drives the text, the footer button's label and its `aria-expanded`.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { shortenText } from '../../../base/cut-text.ts'
import { Button } from '../../ui/Button.tsx'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { Plate } from '../../ui/Plate.tsx'
import { countLines } from '../tool-call/tool-input.ts'

const SHORT_LENGTH = 500

/** What a tool answered, as plain text. */
export function OutputBlock({ output }: { output: string }) {
  const { t } = useTranslation(['chat', 'common'])
  const [isWhole, setWhole] = useState(false)
  // Exactly 500 characters still count as short; from 501 on, the footer gets its button.
  const isLong = output.length > SHORT_LENGTH
  return (
    <Plate
      title={t('toolCall.output')}
      actions={<CopyButton iconOnly text={output} />}
      footer={
        isLong && (
          <Button variant="ghost" size="sm" aria-expanded={isWhole} onClick={() => setWhole(!isWhole)}>
            {isWhole
              ? t('common:action.showLess')
              : t('toolCall.showAll', { chars: output.length, lines: countLines(output) })}
          </Button>
        )
      }
    >
      <pre className="output-text">{isWhole ? output : shortenText(output, SHORT_LENGTH)}</pre>
    </Plate>
  )
}
