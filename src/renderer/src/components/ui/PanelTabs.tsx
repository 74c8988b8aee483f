import { Tabs as Primitive } from 'radix-ui'
import { classNames } from './class-names.ts'
import type { TabsProps } from './Tabs.tsx'

/** Tabs of a panel at the side: the chosen one is raised, counts stand in rounds. Made and used like `Tabs`. */
export function PanelTabs<Value extends string>({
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
      <Primitive.List aria-label={label} className="ui-panel-tabs">
        {tabs.map((tab) => (
          <Primitive.Trigger key={tab.value} value={tab.value}>
            {tab.icon}
            {tab.label}
            {tab.count ? <small>{tab.count}</small> : null}
          </Primitive.Trigger>
        ))}
      </Primitive.List>
      <Primitive.Content value={value} className="flex min-h-0 flex-1 flex-col" tabIndex={-1}>
        {children}
      </Primitive.Content>
    </Primitive.Root>
  )
}
