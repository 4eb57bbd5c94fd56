import { looksLikeEmail } from '@/foundation/text/email'
import type { TemplateAnswers, TemplateField } from '@/services/provisioning/merchant-applications'

export type Answer = string | boolean
export type Answers = Record<string, Answer>

export function defaultTemplateFieldValue({ type }: Pick<TemplateField, 'type'>): Answer {
  return type === 'checkbox' ? false : ''
}

/** The answer given so far. What was answered to other questions with the same key still counts. */
export const answerTo = (field: TemplateField, answers: Answers): Answer =>
  answers[field.key] ?? defaultTemplateFieldValue(field)

/** What is wrong with the answers, by the key of the question. */
export function checkAnswers(fields: TemplateField[], answers: Answers): Record<string, string> {
  const errors: Record<string, string> = {}
  for (const field of fields) {
    const answer = answerTo(field, answers)
    const missing = field.type === 'checkbox' ? answer !== true : !String(answer).trim()
    if (field.required && missing) errors[field.key] = `${field.label} is required`
    else if (field.type === 'email' && answer && !looksLikeEmail(String(answer))) {
      errors[field.key] = 'Enter a valid email address'
    }
  }
  return errors
}

/** The answers as they are sent: numbers as numbers, and none to questions that aren't asked. */
export function answersToSend(fields: TemplateField[], answers: Answers): TemplateAnswers {
  return Object.fromEntries(
    fields.map((field) => {
      const answer = answerTo(field, answers)
      return [field.key, field.type === 'number' && answer !== '' ? Number(answer) : answer]
    }),
  )
}
