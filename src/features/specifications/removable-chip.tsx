/*
 * Shows a text as a chip that truncates when too long, with a remove button only if onRemove is
 * passed. The icon is hidden from screen readers, so the button's aria-label says what goes.
 */
import { X } from 'lucide-react'

export function RemovableChip({ text, onRemove }: { text: string; onRemove?: () => void }) {
  return (
    <span className="inline-flex max-w-full items-center rounded-md bg-brand-50 text-brand-700 text-xs">
      <span className="truncate px-2 py-1">{text}</span>
      {onRemove && (
        <button
          type="button"
          aria-label={`Remove ${text}`}
          onClick={onRemove}
          className="pointer-events-auto -ml-1 grid size-6 shrink-0 place-items-center rounded-md hover:bg-brand-100 pointer-coarse:size-9"
        >
          <X aria-hidden="true" className="size-3" />
        </button>
      )}
    </span>
  )
}
