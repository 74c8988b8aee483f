/**
 * Labels for a message of the user and for editing it. `laterGoToo` adds to the question in
 * `replaceLater` that the user's own later messages go as well, not just the answers.
 */
export const userMessage = {
  you: 'You',
  copied: 'Copied',
  edit: 'Edit',
  restStays: 'The other {{count}} character(s) stay as they are.',
  saveAndResend: 'Save & Resend',
  replaceLater: 'Replace all that follows this message?',
  laterGoToo: 'What you wrote after it goes too, with the answers.',
  imagePreview: 'Image preview',
}
