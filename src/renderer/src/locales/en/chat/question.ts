export const question = {
  waiting: 'Waiting',
  answered: 'Questions answered',
  answeredEarly: 'Questions answered, to be passed on after the steps before',
  unanswered: 'Not answered',
  previous: 'Previous',
  next: 'Next',
  submit: 'Submit',
  other: 'Other',
  typeAnswer: 'Type your answer...',
}
