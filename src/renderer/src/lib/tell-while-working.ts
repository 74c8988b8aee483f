import { toast } from 'sonner'

const TOLD_AFTER_MS = 500

/** Shows `title` as a notice while `work` runs, unless that is done in a moment. */
export async function tellWhileWorking<Result>(title: string, work: () => Promise<Result>): Promise<Result> {
  let notice: string | number | undefined
  const timer = setTimeout(() => {
    notice = toast.loading(title)
  }, TOLD_AFTER_MS)
  try {
    return await work()
  } finally {
    clearTimeout(timer)
    if (notice !== undefined) toast.dismiss(notice)
  }
}
