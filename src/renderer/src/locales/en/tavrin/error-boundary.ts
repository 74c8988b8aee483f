/**
 * Offers in English a way on after an unexpected error: trying again, reloading or copying the
 * error.
 */
export const errorBoundary = {
  title: 'Something went wrong',
  defaultMessage: 'An unexpected error occurred in the application.',
  tryAgain: 'Try Again',
  reloadApp: 'Reload App',
  copyError: 'Copy Error',
  errorDetails: 'Error details',
}
