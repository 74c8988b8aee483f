/** Soft colours, so that the names of the skills stay the loudest. */
const OWNERS_COLORS = new Map([
  ['vercel-labs', 'dark'],
  ['anthropics', 'warning'],
  ['microsoft', 'info'],
  ['google-labs-code', 'success'],
  ['expo', 'agent'],
  ['supabase', 'accent'],
])

export function OwnerBadge({ owner }: { owner: string }) {
  return (
    <span className="ui-badge" data-tone={OWNERS_COLORS.get(owner)}>
      {owner}
    </span>
  )
}
