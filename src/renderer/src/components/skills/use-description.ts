import { useTranslation } from 'react-i18next'
import { builtInSkills } from '../../locales/en/layout/built-in-skills.ts'

const own = new Map(
  Object.entries(builtInSkills).map(([name, text]) => [text, name as keyof typeof builtInSkills]),
)

/** What a skill says of itself: in the user's language where it comes with the application and nobody has reworded it. */
export function useDescription(): (description: string) => string {
  const { t } = useTranslation('layout')
  return (description) => {
    const name = own.get(description)
    return name ? t(`builtInSkills.${name}`) : description
  }
}
