export const userMessage = {
  you: 'You',
  copied: 'Copied',
  edit: 'Edit',
  saveAndResend: 'Save & Resend',
  replaceLater: 'Replace all that follows this message?',
  laterGoToo: 'What you wrote after it goes too, with the answers.',
  imagePreview: 'Image preview',
}
