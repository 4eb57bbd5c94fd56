import { CopyButton } from '@/shared/connect/copy-button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'

/** A text to take elsewhere: read-only, selected on focus, with a copy button. */
export function CopyField({ label, value, hint }: { label: string; value: string; hint?: string }) {
  return (
    <Field label={label} hint={hint}>
      <div className="flex items-center gap-2">
        <Input
          readOnly
          value={value}
          className="min-w-0 flex-1 font-mono"
          onFocus={({ target }) => target.select()}
        />
        <CopyButton text={value} />
      </div>
    </Field>
  )
}
