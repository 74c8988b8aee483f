/** What the system tells the model within a message. The user has not written it and does not see it. */
const REMINDER = /<system-remind(?:er)?>[\s\S]*?<\/system-remind(?:er)?>\s*/g
/**
 * Reminders are only looked for up to the last closing tag. Behind it, each opening tag would have the whole rest searched,
 * which could take minutes.
 */
const UP_TO_THE_LAST_END = /^[\s\S]*<\/system-remind(?:er)?>\s*/

export const withoutReminders = (text: string) =>
  text.replace(UP_TO_THE_LAST_END, (ended) => ended.replace(REMINDER, ''))
