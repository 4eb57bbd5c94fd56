/*
 * Uploads a chosen file straight away and gives the resulting URL to `onChange` as the answer. The
 * answer alone decides the view: with a URL there is a link and a button to replace it, without
 * one a place to drop a file.
 */
import { FileText } from 'lucide-react'
import { useId } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { uploadViaPresignedUrl } from '@/services/media/uploads'
import { Button } from '@/ui/button'
import { FileDrop } from '@/ui/file-drop'
import type { TemplateFieldProps } from './template-field-props'

/** A question that is answered with a file; the answer is its URL. */
export function TemplateFileField({ field, value, error, onChange }: TemplateFieldProps) {
  const labelId = useId()
  // The answer changes only once the upload has succeeded, so a failed one leaves it as it was.
  // The error is shown below the field instead of in a toast.
  const upload = useAppMutation({
    mutationFn: (file: File) => uploadViaPresignedUrl(file, { scope: 'onboarding' }),
    onSuccess: ({ publicUrl }) => onChange(publicUrl),
    errorToast: false,
  })
  // A failed upload takes precedence over the form's own error, as it explains why there is still
  // no answer.
  const message = upload.isError ? getErrorMessage(upload.error, 'Upload failed') : error

  // The link shows the last part of the URL, so 'onboarding/menu.pdf' reads 'menu.pdf'. Replacing
  // sets the answer to '', which brings the drop area back; the file uploaded before is not
  // removed here. Only the first of several dropped files is used, and an empty selection does
  // nothing.
  return (
    <fieldset aria-labelledby={labelId} className="flex min-w-0 flex-col gap-1.5">
      <span id={labelId} className="font-medium text-ink text-sm">
        {field.required ? `${field.label} *` : field.label}
      </span>
      {typeof value === 'string' && value ? (
        <div className="flex h-12 items-center gap-3 rounded-lg border border-line pr-2 pl-3.5">
          <FileText aria-hidden="true" className="size-4 shrink-0 text-ink-faint" />
          <a
            href={value}
            target="_blank"
            rel="noreferrer"
            className="focus-ring min-w-0 flex-1 truncate rounded-sm font-medium text-brand-600 hover:underline"
          >
            {value.split('/').pop()}
          </a>
          <Button size="sm" onClick={() => onChange('')}>
            Replace
          </Button>
        </div>
      ) : (
        <FileDrop
          label={upload.isPending ? 'Uploading…' : 'Choose a file to upload'}
          busy={upload.isPending}
          onFiles={([file]) => file && upload.mutate(file)}
        />
      )}
      {field.help && <p className="text-ink-faint text-xs">{field.help}</p>}
      {message && (
        <p role="alert" className="text-danger-ink text-xs">
          {message}
        </p>
      )}
    </fieldset>
  )
}
