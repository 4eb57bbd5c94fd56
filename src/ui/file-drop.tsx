import { Upload } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { cn } from '@/ui/cn'
import { acceptFiles } from '@/ui/file-rules'
import { Spinner } from '@/ui/spinner'

export interface FileDropProps {
  /** What to choose: "Choose a spreadsheet or drop it here". */
  label: string
  /** What is taken: "CSV or XLSX, up to 10 MB". */
  hint?: ReactNode
  onFiles: (files: File[]) => void
  /** As in a file input: ".csv,.xlsx" or "image/*". Dropped files are held to it as well. */
  accept?: string
  /** Dropped files are not checked against `accept`: the caller validates them. */
  takesAnyDrop?: boolean
  /** Takes the label's place while files are held over it. */
  dropLabel?: string
  maxBytes?: number
  multiple?: boolean
  busy?: boolean
  disabled?: boolean
  className?: string
}

export function FileDrop({
  label,
  hint,
  onFiles,
  accept = '',
  takesAnyDrop = false,
  dropLabel = label,
  maxBytes,
  multiple = false,
  busy = false,
  disabled = false,
  className,
}: FileDropProps) {
  const [over, setOver] = useState(false)
  const [refusal, setRefusal] = useState('')
  const off = disabled || busy
  const take = (list: FileList | null, kinds = accept) => {
    const files = [...(list ?? [])]
    if (off || files.length === 0) return
    const result = acceptFiles(files, { accept: kinds, maxBytes, multiple })
    setRefusal(result.refusal)
    if (result.files.length > 0) onFiles(result.files)
  }
  return (
    <div className={className}>
      <label
        onDragOver={(event) => {
          event.preventDefault()
          setOver(!off)
        }}
        onDragLeave={() => setOver(false)}
        onDrop={(event) => {
          event.preventDefault()
          setOver(false)
          take(event.dataTransfer.files, takesAnyDrop ? '' : accept)
        }}
        className={cn(
          'flex flex-col items-center gap-1 rounded-lg border border-line-strong border-dashed bg-surface px-4 py-6 text-center text-sm hover:border-ink-faint',
          'has-focus-visible:outline-2 has-focus-visible:outline-brand-600 has-focus-visible:outline-offset-2',
          over && 'border-brand-600 bg-brand-50/60',
          off && 'cursor-not-allowed opacity-60',
        )}
      >
        <input
          type="file"
          className="sr-only"
          accept={accept || undefined}
          multiple={multiple}
          disabled={off}
          onChange={(event) => {
            take(event.target.files)
            // The same file can be chosen again once it is corrected.
            event.target.value = ''
          }}
        />
        {busy ? (
          <Spinner className="text-ink-faint" />
        ) : (
          <Upload aria-hidden="true" className="size-4 text-ink-faint" />
        )}
        <span className="font-medium text-ink">{over ? dropLabel : label}</span>
        {hint && <span className="text-ink-faint text-xs">{hint}</span>}
      </label>
      {refusal && (
        <p role="alert" className="mt-1.5 text-danger-ink text-xs">
          {refusal}
        </p>
      )}
    </div>
  )
}
