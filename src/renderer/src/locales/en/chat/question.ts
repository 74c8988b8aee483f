export const question = {
  waiting: 'Waiting',
  answered: 'Questions answered',
  previous: 'Previous',
  next: 'Next',
  submit: 'Submit',
  other: 'Other',
  typeAnswer: 'Type your answer...',
}
