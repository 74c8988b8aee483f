/**
 * A script for pages in the window. It hides the browser's own menu, which offers to load the page again, to print it or to
 * show its source, as if it were a web site. The menu stays where it edits: in text fields and on selected text.
 */
export const HIDE_BROWSER_MENU = `
  addEventListener('contextmenu', (event) => {
    // A terminal puts its field there only now.
    const targets = [event.composedPath()[0], document.elementFromPoint(event.clientX, event.clientY)]
    const isTextField = targets.some((target) =>
      target?.isContentEditable || target?.matches?.('textarea, input:not([type=checkbox], [type=radio], [type=range])'))
    const selection = getSelection()
    // A click beside it has ended the selection before.
    const isOnSelection = !selection.isCollapsed && selection.containsNode(targets[0], true)
    if (!isTextField && !isOnSelection) event.preventDefault()
  })
`
