import { Tabs } from 'radix-ui'
import { useTranslation } from 'react-i18next'

interface SheetTabsProps {
  names: string[]
  active: number
  onChoose(index: number): void
}

/** Sheets are told apart by their places, since a workbook may call them anything. */
export function SheetTabs({ names, active, onChoose }: SheetTabsProps) {
  const { t } = useTranslation('layout')
  return (
    <Tabs.Root value={String(active)} onValueChange={(index) => onChoose(Number(index))}>
      <Tabs.List aria-label={t('spreadsheet.sheets')} className="ui-panel-tabs sheet-tabs">
        {names.map((name, index) => (
          <Tabs.Trigger
            // biome-ignore lint/suspicious/noArrayIndexKey: sheets keep their places
            key={index}
            ref={index === active ? bringIntoSight : undefined}
            value={String(index)}
            title={name}
          >
            <span>{name}</span>
          </Tabs.Trigger>
        ))}
      </Tabs.List>
    </Tabs.Root>
  )
}

/** Scrolls to the active tab, and a little further, so that its neighbours can be clicked. */
const bringIntoSight = (tab: HTMLElement | null) =>
  tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
