// Runs before the first paint, so that a chosen theme never flashes in the other one. Without a choice the
// style sheet follows the system by itself. `ThemeProvider` takes over when the page has started.
try {
  const theme = localStorage.getItem('zenthari-theme')
  if (theme === 'light' || theme === 'dark') document.documentElement.classList.add(theme)

  // What the first screen was written with the last time, as `noteFonts` has kept it.
  for (const href of JSON.parse(localStorage.getItem('zenthari-fonts') ?? '[]')) {
    const link = document.createElement('link')
    document.head.append(Object.assign(link, { rel: 'preload', as: 'font', crossOrigin: '', href }))
  }
} catch (error) {
  console.warn('The last look could not be read:', error)
}
