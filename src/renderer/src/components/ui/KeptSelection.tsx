import { Component, createElement, createRef, type ReactNode } from 'react'

interface KeptSelectionProps {
  as: 'div' | 'code'
  className?: string
  children: ReactNode
}

interface Selected {
  anchor: Place
  focus: Place
}

/** Within the element, `letters` counts the letters before the place. */
interface Place {
  node: Node
  offset: number
  letters?: number
}

/**
 * Whether anything is selected. Asking the browser makes it lay out the page, so it is asked when the selection changes, and
 * not with every change of a text.
 */
let isSelected: boolean | undefined

function watchSelection() {
  if (isSelected !== undefined) return
  const read = () => (isSelected = getSelection()?.isCollapsed === false)
  document.addEventListener('selectionchange', read)
  read()
}

/**
 * Keeps what the user has selected in a text that grows or is about to be coloured. Both write the text anew, and the
 * browser takes that for another one.
 */
export class KeptSelection extends Component<KeptSelectionProps> {
  private readonly element = createRef<HTMLElement>()

  override componentDidMount() {
    watchSelection()
  }

  override getSnapshotBeforeUpdate(): Selected | null {
    if (!isSelected) return null
    const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection() ?? {}
    if (!anchorNode || !focusNode) return null
    return {
      anchor: this.findPlace(anchorNode, anchorOffset),
      focus: this.findPlace(focusNode, focusOffset),
    }
  }

  override componentDidUpdate(_props: unknown, _state: unknown, selected: Selected | null) {
    const selection = getSelection()
    if (!selected || !selection) return
    const { anchor, focus } = selected
    const isKept =
      selection.anchorNode === anchor.node &&
      selection.anchorOffset === anchor.offset &&
      selection.focusNode === focus.node &&
      selection.focusOffset === focus.offset
    if (!isKept) selection.setBaseAndExtent(...this.findAgain(anchor), ...this.findAgain(focus))
  }

  override render() {
    const { as, className, children } = this.props
    return createElement(as, { ref: this.element, className }, children)
  }

  private findPlace(node: Node, offset = 0): Place {
    const element = this.element.current
    if (!element?.contains(node)) return { node, offset }
    const before = new Range()
    before.setStart(element, 0)
    before.setEnd(node, offset)
    return { node, offset, letters: before.toString().length }
  }

  private findAgain({ node, offset, letters }: Place): [Node, number] {
    const element = this.element.current
    if (letters === undefined || !element) return [node, offset]
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    let left = letters
    while (texts.nextNode()) {
      const { length } = texts.currentNode as Text
      if (left <= length) return [texts.currentNode, left]
      left -= length
    }
    return [element, element.childNodes.length]
  }
}
