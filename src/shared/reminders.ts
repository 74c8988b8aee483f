/** What the system tells the model within a message. The user has not written it and does not see it. */
const REMINDER = /<system-remind(?:er)?>[\s\S]*?<\/system-remind(?:er)?>\s*/g
/** Behind it nothing ends any more, and to look for an end from each beginning there would take minutes. */
const UP_TO_THE_LAST_END = /^[\s\S]*<\/system-remind(?:er)?>\s*/

export const withoutReminders = (text: string) =>
  text.replace(UP_TO_THE_LAST_END, (ended) => ended.replace(REMINDER, ''))
