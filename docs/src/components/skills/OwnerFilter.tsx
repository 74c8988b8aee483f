import type { SkillIndex } from '#site/lib/catalogue.ts'
import { pageAddress, type SkillQuery } from '#site/lib/catalogue-addresses.ts'
import { onPlainClick } from './plain-click.ts'

const MOST = 20

interface OwnerFilterProps {
  index: SkillIndex
  query: SkillQuery
  open: (change: Partial<SkillQuery>) => void
}

/** Filters the list by one of the owners with the most skills. A click on the chosen owner shows all skills again. */
export function OwnerFilter({ index, query, open }: OwnerFilterProps) {
  const pill = (owner: string, label: string, count: number) => {
    const isChosen = owner === query.owner
    const change = { owner: isChosen ? '' : owner, page: 1 }
    return (
      <a
        key={owner}
        href={pageAddress({ ...query, ...change })}
        aria-current={isChosen || undefined}
        onClick={onPlainClick(() => open(change))}
      >
        {label} <span>({count.toLocaleString('en')})</span>
      </a>
    )
  }
  return (
    <nav className="skill-owners" aria-label="Owners">
      {pill('', 'All', index.total)}
      {index.owners.slice(0, MOST).map(({ name, count }) => pill(name, name, count))}
    </nav>
  )
}
