/*
 * Shows how far the import has come, and lists the conflicts step just for a file that has
 * conflicts.
 */
import { ImportSteps } from '@/ui/import-steps'
import type { ImportStep } from '../use-inventory-import'

/**
 * The results and the two AI reviews have no entry here.
 */
const STEPS: { value: ImportStep; label: string; mark?: string }[] = [
  { value: 'upload', label: 'Upload' },
  { value: 'mapping', label: 'Mapping' },
  { value: 'conflicts', label: 'Conflicts', mark: '⚠' },
  { value: 'preview', label: 'Preview' },
  { value: 'importing', label: 'Import' },
]

export function StepIndicator({ step, hasConflicts }: { step: ImportStep; hasConflicts: boolean }) {
  return (
    <ImportSteps step={step} steps={STEPS.filter(({ value }) => value !== 'conflicts' || hasConflicts)} />
  )
}
