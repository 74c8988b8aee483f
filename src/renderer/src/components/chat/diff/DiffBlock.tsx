/*
 * Puts the line diff of two texts into a plate, with the number of added and removed lines in its
 * header. The header and the body each compute the diff from the same two texts, so the counts
 * match the lines shown.
 */
import { ArrowLeftRight } from 'lucide-react'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { Plate } from '../../ui/Plate.tsx'
import { ChangedLines } from './ChangedLines.tsx'
import { InlineDiff } from './InlineDiff.tsx'
import { computeDiff, countChanges } from './line-diff.ts'
import { shortPath } from './short-path.ts'

/** A change with its file and its size. */
export function DiffBlock({
  oldStr,
  newStr,
  filePath,
}: {
  oldStr: string
  newStr: string
  filePath?: string
}) {
  const { t } = useTranslation('chat')
  // Kept between renders, because comparing long texts is the costly part.
  const change = useMemo(() => countChanges(computeDiff(oldStr, newStr)), [oldStr, newStr])
  return (
    <Plate
      icon={<ArrowLeftRight aria-hidden />}
      title={filePath ? `${t('toolCall.diff')} ${shortPath(filePath)}` : t('toolCall.diff')}
      facts={<ChangedLines {...change} />}
    >
      <InlineDiff oldText={oldStr} newText={newStr} />
    </Plate>
  )
}
