/*
 * Draws one KYB requirement as a labelled field: the kind 'document' gets a badge per storage key
 * and an attach button, and other kinds get a text input. It keeps no state of its own: typed text
 * and attach requests leave through callbacks, and the changed value returns as a prop.
 */
import { CircleCheck, Paperclip } from 'lucide-react'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { documentKeys, isFilled } from './kyb-dossier'

interface Props {
  requirement: { label: string; description: string | null; kind: string }
  value: unknown
  editable: boolean
  uploading: boolean
  onType: (text: string) => void
  onAttach: () => void
}

export function KybField({
  requirement: { label, description, kind },
  value,
  editable,
  uploading,
  onType,
  onAttach,
}: Props) {
  // Null, an empty list and blank text such as '  ' count as not provided, so they show no check
  // mark.
  const check = isFilled(value) && (
    <CircleCheck role="img" aria-label="Provided" className="size-4 text-success-ink" />
  )
  // A badge shows the last path segment: 'kyb/a1/licence.pdf' reads 'licence.pdf'.
  return (
    <Field label={label} hint={description} aside={check}>
      {kind === 'document' ? (
        <div className="flex flex-wrap items-center gap-2">
          {documentKeys(value).map((key) => (
            <Badge key={key} className="max-w-full truncate">
              {key.split('/').at(-1)}
            </Badge>
          ))}
          {editable && (
            <Button
              size="sm"
              icon={<Paperclip />}
              aria-label={`Attach ${label}`}
              busy={uploading}
              onClick={onAttach}
            >
              Attach
            </Button>
          )}
        </div>
      ) : (
        <Input
          value={typeof value === 'string' ? value : ''}
          disabled={!editable}
          onChange={(event) => onType(event.target.value)}
        />
      )}
    </Field>
  )
}
