/*
 * What an input for one question is given, and how it hands back answers.
 */
import type { TemplateField } from '@/services/provisioning/merchant-applications'
import type { Answer } from './seller-answers'

export interface TemplateFieldProps {
  field: TemplateField
  value: Answer
  error?: string
  onChange: (value: Answer) => void
}
