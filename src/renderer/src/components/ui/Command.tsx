/** A list that is searched by typing: the inside of the command palette and of `Combobox`. */
import { defaultFilter, Command as Primitive } from 'cmdk'
import { Search } from 'lucide-react'
import { type ComponentProps, type ReactNode, useEffect, useRef } from 'react'
import { classNames } from './class-names.ts'
import { Keys } from './Keys.tsx'

export interface CommandListProps {
  /** The name of the search field, and its placeholder. */
  label: string
  /** Shown when nothing fits what was typed. */
  emptyText: string
  /** The value of the item that is marked at first, if not the first one. */
  defaultValue?: string
  /** The caller filters the children by `onSearch`: where they are too many, or groups are to be ordered too. */
  searchesItself?: boolean
  onSearch?(search: string): void
  children: ReactNode
}

export function CommandList({
  label,
  emptyText,
  defaultValue,
  searchesItself,
  onSearch,
  children,
}: CommandListProps) {
  const items = useRef<HTMLDivElement>(null)
  // Scrolls to the item that is marked at first, which the library does not do.
  useEffect(() => {
    const frame = requestAnimationFrame(() =>
      items.current?.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'nearest' }),
    )
    return () => cancelAnimationFrame(frame)
  }, [])
  useEffect(() => followMark(items.current), [])
  const search = (typed: string) => {
    onSearch?.(typed)
    // Shows the first match, which Enter would choose. The library scrolls to the item that was marked before.
    requestAnimationFrame(() => items.current?.scrollTo(0, 0))
  }
  return (
    <Primitive
      label={label}
      loop
      // The library's Vim keys would take keys of the window, such as Ctrl+K.
      vimBindings={false}
      defaultValue={defaultValue}
      filter={rateMatch}
      shouldFilter={!searchesItself}
      className="flex min-h-0 flex-1 flex-col"
    >
      <div className="flex shrink-0 items-center gap-2 border-b border-line px-3">
        <Search aria-hidden className="size-4 shrink-0 text-ink-faint" />
        <Primitive.Input
          placeholder={label}
          onValueChange={search}
          className="h-9 min-w-0 flex-1 outline-none"
        />
      </div>
      <Primitive.List ref={items} label={label} className="ui-command-list">
        <Primitive.Empty className="px-3 py-6 text-center text-ink-faint">{emptyText}</Primitive.Empty>
        {children}
      </Primitive.List>
    </Primitive>
  )
}

/**
 * Tells a screen reader which item Enter would choose. The library does so after an arrow key alone: what is marked at
 * first, and by a search, it leaves unsaid.
 */
function followMark(items: HTMLElement | null): (() => void) | undefined {
  const field = items?.closest('[cmdk-root]')?.querySelector('[cmdk-input]')
  if (!items || !field) return undefined
  const tell = () => {
    const marked = items.querySelector('[aria-selected=true]')?.id ?? ''
    if (marked !== (field.getAttribute('aria-activedescendant') ?? ''))
      if (marked) field.setAttribute('aria-activedescendant', marked)
      else field.removeAttribute('aria-activedescendant')
  }
  tell()
  const observer = new MutationObserver(tell)
  observer.observe(items, { subtree: true, childList: true, attributeFilter: ['aria-selected'] })
  observer.observe(field, { attributeFilter: ['aria-activedescendant'] })
  return () => observer.disconnect()
}

/**
 * How well an item fits the search; 0 if it does not. With `keywords`, `value` does not count: nobody should find an id by
 * the letters in it.
 */
export function rateMatch(value: string, search: string, keywords?: string[]): number {
  return defaultFilter(keywords?.length ? keywords.join(' ') : value, search)
}

export function CommandGroup({ heading, children }: { heading: ReactNode; children: ReactNode }) {
  return (
    <Primitive.Group heading={<span className="ui-option-heading block">{heading}</span>}>
      {children}
    </Primitive.Group>
  )
}

/** A line between groups, which is hidden during a search. */
export const CommandRule = () => <Primitive.Separator className="ui-option-rule" />

export interface CommandItemProps extends Omit<ComponentProps<typeof Primitive.Item>, 'value'> {
  /** Identifies the item. The search looks in `keywords`, and in this only without them. */
  value: string
  icon?: ReactNode
  description?: ReactNode
  shortcut?: string
  /** At the right, faint: state, count. */
  end?: ReactNode
}

export function CommandItem({
  icon,
  description,
  shortcut,
  end,
  children,
  className,
  ...rest
}: CommandItemProps) {
  return (
    <Primitive.Item {...rest} className={classNames('ui-option', className)}>
      {icon}
      <span className="min-w-0 flex-1">
        {children}
        {description && <span className="ui-option-description">{description}</span>}
      </span>
      {end && <span className="flex shrink-0 items-center gap-1.5 text-xs text-ink-faint">{end}</span>}
      {shortcut && <Keys keys={shortcut} />}
    </Primitive.Item>
  )
}
