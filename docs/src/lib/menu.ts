import type { Item, Node } from 'fumadocs-core/page-tree'
import { source } from './source.ts'

export interface MenuPage {
  title: string
  url: string
}

/** A page by itself, or a section with its pages. */
export type MenuEntry = MenuPage | { title: string; pages: MenuPage[] }

/** What stands beside every page, in the order of the `meta.json` files. */
export function readMenu(): MenuEntry[] {
  return source.getPageTree().children.flatMap((node): MenuEntry[] => {
    if (node.type === 'page') return [toMenuPage(node)]
    return node.type === 'folder' ? [{ title: String(node.name), pages: node.children.flatMap(toPages) }] : []
  })
}

const toPages = (node: Node) => (node.type === 'page' ? [toMenuPage(node)] : [])
const toMenuPage = ({ name, url }: Item): MenuPage => ({ title: String(name), url })
