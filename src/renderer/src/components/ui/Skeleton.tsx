import { classNames } from './class-names.ts'

/** Stands where something is about to appear, in its size. */
export function Skeleton({ className }: { className: string }) {
  return <div aria-hidden className={classNames('ui-skeleton', className)} />
}
