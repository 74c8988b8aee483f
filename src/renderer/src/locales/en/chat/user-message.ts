export const userMessage = {
  you: 'You',
  copied: 'Copied',
  edit: 'Edit',
  saveAndResend: 'Save & Resend',
  imagePreview: 'Image preview',
}
