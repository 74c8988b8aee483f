/*
 * Registers itself as the one who answers `confirm` and keeps the questions in a queue, whose
 * first entry the dialog shows until its promise is settled.
 */
import { useEffect, useRef, useState } from 'react'
import { ConfirmDialog } from './ConfirmDialog.tsx'
import { answerConfirmWith, type ConfirmOptions } from './confirm.ts'

type Question = ConfirmOptions & { settle(answer: boolean): void }

/** Mounted once. Questions that come together are asked one after the other. */
export function ConfirmDialogProvider() {
  const [questions, setQuestions] = useState<Question[]>([])
  // The queue itself; the state is its copy for drawing. The handler registered on mounting would
  // see only the first render's state and drop earlier questions.
  const open = useRef<Question[]>([])

  useEffect(() => {
    answerConfirmWith((options) => {
      return new Promise((settle) => {
        open.current = [...open.current, { ...options, settle }]
        setQuestions(open.current)
      })
    })
    return () => {
      answerConfirmWith(undefined)
      // Counts open questions as refused, so that no caller waits forever.
      for (const { settle } of open.current) settle(false)
      open.current = []
    }
  }, [])

  const answer = (agreed: boolean) => {
    const [first, ...others] = open.current
    first?.settle(agreed)
    open.current = others
    setQuestions(others)
  }

  return <ConfirmDialog question={questions[0]} onAnswer={answer} />
}
