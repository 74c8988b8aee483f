import { Tabs as Primitive } from 'radix-ui'
import type { ReactNode } from 'react'
import { classNames } from './class-names.ts'
import type { TabsProps } from './Tabs.tsx'

export interface PanelTabsProps<Value extends string> extends Omit<TabsProps<Value>, 'tabs'> {
  /** One `PanelTab` each. */
  tabs: ReactNode
}

/** Tabs of a panel at the side: the chosen one is raised. In a narrow panel the others show little more than their icons. */
export function PanelTabs<Value extends string>({
  label,
  value,
  onValueChange,
  tabs,
  children,
  className,
}: PanelTabsProps<Value>) {
  return (
    <Primitive.Root
      value={value}
      onValueChange={(next) => onValueChange(next as Value)}
      className={classNames('flex min-h-0 flex-col', className)}
    >
      <Primitive.List aria-label={label} className="ui-panel-tabs" ref={keepFitting}>
        {tabs}
      </Primitive.List>
      <Primitive.Content value={value} className="flex min-h-0 flex-1 flex-col" tabIndex={-1}>
        {children}
      </Primitive.Content>
    </Primitive.Root>
  )
}

/** Hides the words of all but the chosen tab as soon as there is no room for all of them. */
function keepFitting(list: HTMLElement | null) {
  if (!list) return
  const fit = () => {
    list.removeAttribute('data-tight')
    list.toggleAttribute('data-tight', list.scrollWidth > list.clientWidth)
  }
  const sizes = new ResizeObserver(fit)
  sizes.observe(list)
  // Called when a tab comes, goes, is chosen or has another count.
  const changes = new MutationObserver(fit)
  const attributeFilter = ['data-state']
  changes.observe(list, { childList: true, subtree: true, characterData: true, attributeFilter })
  return () => {
    sizes.disconnect()
    changes.disconnect()
  }
}

export interface PanelTabProps {
  value: string
  label: string
  icon: ReactNode
  /** Shown in a circle beside the label, until the tab is chosen. */
  count?: number
}

export function PanelTab({ value, label, icon, count }: PanelTabProps) {
  return (
    <Primitive.Trigger value={value} title={label}>
      {icon}
      <b>{label}</b>
      {count ? <small>{count}</small> : null}
    </Primitive.Trigger>
  )
}
