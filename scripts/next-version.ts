/**
 * The version to release. Undefined if `wish` is no version, or not newer than `current`: a mistake would reach all users.
 */
export function nextVersion(current: string, wish = ''): string | undefined {
  const [major, minor, patch] = numbersOf(current)
  if (wish === 'major') return `${major + 1}.0.0`
  if (wish === 'minor') return `${major}.${minor + 1}.0`
  if (wish === 'patch') return `${major}.${minor}.${patch + 1}`
  const isVersion = /^(0|[1-9]\d*)(\.(0|[1-9]\d*)){2}(-[\w.-]+)?$/.test(wish)
  return isVersion && isAfter(wish, current) ? wish : undefined
}

function isAfter(version: string, other: string): boolean {
  const [numbers, others] = [numbersOf(version), numbersOf(other)]
  const at = numbers.findIndex((number, index) => number !== others[index])
  if (at >= 0) return (numbers[at] ?? 0) > (others[at] ?? 0)
  const [suffix, another] = [suffixOf(version), suffixOf(other)]
  // 2.0.0-beta comes before 2.0.0.
  if (!suffix || !another) return !suffix && another !== ''
  return suffix.localeCompare(another, 'en', { numeric: true }) > 0
}

const numbersOf = (version: string) => {
  const [major = 0, minor = 0, patch = 0] = version.split('.').map((part) => Number.parseInt(part, 10))
  return [major, minor, patch] as const
}

const suffixOf = (version: string) => version.match(/-.+/)?.[0] ?? ''
