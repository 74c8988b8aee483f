/** The browser saves it among the user's downloads, under a name of its own when there is such a file already. */
export function offerDownload(name: string, type: string, content: BlobPart[]): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(new Blob(content, { type }))
  link.download = name
  link.click()
  // The browser reads the address a moment after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

/** What is left of a title is safe in every file system; one without any Latin letter leaves nothing. */
export function fileNameFor(title: string, fallback: string): string {
  return (
    title
      .replace(/[^a-zA-Z0-9\-_ ]/g, '')
      .slice(0, 50)
      .trim() || fallback
  )
}
