import { ArrowLeftRight } from 'lucide-react'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { Plate } from '../../ui/Plate.tsx'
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
  return (
    <Plate
      icon={<ArrowLeftRight aria-hidden />}
      title={filePath ? `${t('toolCall.diff')} ${shortPath(filePath)}` : t('toolCall.diff')}
      facts={<ChangeCount oldText={oldStr} newText={newStr} />}
    >
      <InlineDiff oldText={oldStr} newText={newStr} />
    </Plate>
  )
}

/** "+3 -1": the lines that the diff of the two texts shows as changed. */
export function ChangeCount({ oldText, newText }: { oldText: string; newText: string }) {
  const { added, removed } = useMemo(() => countChanges(computeDiff(oldText, newText)), [oldText, newText])
  return (
    <span>
      {added > 0 && <span className="text-success">+{added}</span>}
      {added > 0 && removed > 0 && ' '}
      {removed > 0 && <span className="text-danger">-{removed}</span>}
    </span>
  )
}
