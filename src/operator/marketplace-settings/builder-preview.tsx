/*
 * Previews the storefront builder button from unsaved form text. Each blank or whitespace field
 * falls back separately: the label and address to the defaults, the logo to a grey square.
 */
import { STOREFRONT_BUILDER_DEFAULT } from '@/foundation/deployment/default-storefront-builder'

/** The merchants' top bar control, as it would look with what is typed. */
export function BuilderPreview({ url, label, logo }: Record<'url' | 'label' | 'logo', string>) {
  // A logo that fails to load is hidden by a class set on the element itself. The `key` gives each
  // new address a fresh image, so the class doesn't linger on the next one.
  return (
    <div className="flex flex-wrap items-center gap-3 rounded-lg bg-canvas p-3 text-sm">
      <span className="text-ink-soft">Preview</span>
      <span className="flex items-center gap-2 rounded-lg border border-line bg-surface px-3 py-1.5 font-medium">
        {logo.trim() ? (
          <img
            key={logo}
            src={logo.trim()}
            alt=""
            className="size-4 object-contain"
            onError={({ currentTarget }) => currentTarget.classList.add('invisible')}
          />
        ) : (
          <span className="size-4 rounded-sm bg-line-strong" />
        )}
        {label.trim() || STOREFRONT_BUILDER_DEFAULT.label}
      </span>
      <span className="min-w-0 break-all text-ink-soft">
        → {url.trim() || STOREFRONT_BUILDER_DEFAULT.url}
      </span>
    </div>
  )
}
