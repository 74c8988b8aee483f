/*
 * Shows a row of tabs above one panel, with the chosen tab held by the caller.
 */
import { Tabs as Primitive } from 'radix-ui'
import type { ReactNode } from 'react'
import { classNames } from './class-names.ts'

export interface TabsProps<Value extends string> {
  /** Read aloud before the tabs. */
  label: string
  value: Value
  onValueChange(value: NoInfer<Value>): void
  /**
   * `value` is also the React key, so it must be unique. A `count` of 0 is shown; only undefined
   * leaves it out.
   */
  tabs: { value: Value; label: string; icon?: ReactNode; count?: number }[]
  /** What the chosen tab shows. */
  children: ReactNode
  className?: string
}

/**
 * There is a single panel, which always bears the current value and so is always the active one.
 * The caller therefore has to change `children` along with `value`.
 */
export function Tabs<Value extends string>({
  label,
  value,
  onValueChange,
  tabs,
  children,
  className,
}: TabsProps<Value>) {
  return (
    <Primitive.Root
      value={value}
      onValueChange={(next) => onValueChange(next as Value)}
      className={classNames('flex min-h-0 flex-col', className)}
    >
      <Primitive.List aria-label={label} className="ui-tabs">
        {tabs.map((tab) => (
          <Primitive.Trigger key={tab.value} value={tab.value} className="ui-tab">
            {tab.icon}
            <span className="truncate">{tab.label}</span>
            {tab.count !== undefined && <span className="text-ink-faint tabular-nums">{tab.count}</span>}
          </Primitive.Trigger>
        ))}
      </Primitive.List>
      <Primitive.Content value={value} className="min-h-0 flex-1 overflow-y-auto" tabIndex={-1}>
        {children}
      </Primitive.Content>
    </Primitive.Root>
  )
}
