/**
 * Names that clocks show in several countries, such as "CST" in China and in Chicago. Node takes each for one of them, and a
 * job would run hours late.
 */
const SHARED_NAME = /(?<!\S)(?:[ABCEIMNPS]ST|ACT|ART|ECT)(?!\S)/i

/** Fails for a time zone, or a time, with such a name. */
export function refuseSharedName(text: string): void {
  const [name] = SHARED_NAME.exec(text) ?? []
  if (name)
    throw new Error(
      `"${name}" can be several time zones. In its place, give an IANA name as "tz", such as Asia/Shanghai or America/Chicago.`,
    )
}
