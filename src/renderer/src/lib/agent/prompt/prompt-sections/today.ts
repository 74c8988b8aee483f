const DAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']
const MONTHS = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
]

/**
 * The date in UTC for the machine, and the user's own for people: near midnight the two name different days. Written
 * out here, because the browser would first load all that it knows of languages, while the user waits for an answer.
 */
export function describeToday(): string {
  const now = new Date()
  const day = `${DAYS[now.getDay()]}, ${MONTHS[now.getMonth()]} ${now.getDate()}, ${now.getFullYear()}`
  return `${now.toISOString().slice(0, 10)} (${day})`
}
