/** When a message was written; under the pointer only, outside the column. */
export function MessageTime({ at }: { at: number }) {
  const time = new Date(at).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })
  return <span className="under-pointer">{time}</span>
}
