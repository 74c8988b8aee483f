/** The date in UTC for the machine, and the user's own for people: near midnight the two name different days. */
export function describeToday(): string {
  const now = new Date()
  const readable = now.toLocaleDateString('en-US', {
    weekday: 'long',
    month: 'long',
    day: 'numeric',
    year: 'numeric',
  })
  return `${now.toISOString().slice(0, 10)} (${readable})`
}
