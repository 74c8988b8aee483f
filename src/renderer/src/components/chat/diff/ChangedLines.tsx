/** "+3 -1" */
export function ChangedLines({ added, removed }: { added: number; removed: number }) {
  // A count of zero is left out with its sign, so 3 added and 0 removed give "+3" alone.
  return (
    <span>
      {added > 0 && <span className="text-success">+{added}</span>}
      {added > 0 && removed > 0 && ' '}
      {removed > 0 && <span className="text-danger">-{removed}</span>}
    </span>
  )
}
