/**
 * Labels for questions to the user. The outcomes are kept apart: answered in full, in part with a
 * message for the rest, early while former steps still run, or not at all.
 */
export const question = {
  waiting: 'Waiting',
  answered: 'Questions answered',
  answeredInPart: 'Answered in part; a message says the rest',
  answeredEarly: 'Questions answered, to be passed on after the steps before',
  unanswered: 'Not answered',
  previous: 'Previous',
  next: 'Next',
  submit: 'Submit',
  other: 'Other',
  typeAnswer: 'Type your answer...',
}
