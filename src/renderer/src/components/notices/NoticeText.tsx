import { useLayoutEffect, useRef, useState } from 'react'
import { TextWhenLoaded } from '../markdown/TextWhenLoaded.tsx'

interface NoticeTextProps {
  title: string
  body?: string | undefined
  isMarkdown?: boolean
  folder?: string | undefined
}

/** A notice's text. Where it is long it scrolls, and only then takes the focus, so that the arrow keys reach all of it. */
export function NoticeText({ title, body = '', isMarkdown = false, folder }: NoticeTextProps) {
  const box = useRef<HTMLElement>(null)
  const [scrolls, setScrolls] = useState(false)

  useLayoutEffect(() => {
    const { current } = box
    if (!current) return
    const measure = () => setScrolls(current.scrollHeight > current.clientHeight)
    // A low window takes room from the text, and a newer text may be longer.
    const observer = new ResizeObserver(measure)
    for (const element of [current, ...current.children]) observer.observe(element)
    return () => observer.disconnect()
  }, [])

  return (
    <section ref={box} className="notice-text" {...(scrolls && { tabIndex: 0, 'aria-label': title })}>
      <b>{title}</b>
      <div>{isMarkdown ? <TextWhenLoaded text={body} folder={folder} /> : body}</div>
    </section>
  )
}
