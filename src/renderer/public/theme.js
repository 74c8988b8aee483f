// Runs before the first paint, so that a chosen theme never flashes in the other one. Without a choice the
// style sheet follows the system by itself. `ThemeProvider` takes over when the page has started.
try {
  const theme = localStorage.getItem('zenthari-theme')
  if (theme === 'light' || theme === 'dark') document.documentElement.classList.add(theme)
} catch (error) {
  console.warn('The theme could not be read:', error)
}
