import { Tabs } from 'radix-ui'
import { useTranslation } from 'react-i18next'

interface SheetTabsProps {
  names: string[]
  active: number
  onChoose(index: number): void
}

/** By their place: a workbook may call its sheets anything. */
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

/** With some of its neighbours, so that one gets on from sheet to sheet. */
const bringIntoSight = (tab: HTMLElement | null) =>
  tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
