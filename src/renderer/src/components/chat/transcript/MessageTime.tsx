/** Made once: it takes longer than drawing a short message. */
const clock = new Intl.DateTimeFormat([], { hour: '2-digit', minute: '2-digit' })

/** When a message was written; under the pointer only, outside the column. */
export function MessageTime({ at }: { at: number }) {
  return <span className="under-pointer">{clock.format(at)}</span>
}
