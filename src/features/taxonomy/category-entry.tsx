/*
 * Draws one category as a list row or a grid card. Both are built from the same image button,
 * status badge and switch, and hold no state of their own: what they show comes from the props,
 * and clicks go back through `onSwitch` and `onChooseImage`. Inactive categories are dimmed in
 * either layout.
 */
import { ImagePlus, Images } from 'lucide-react'
import type { Category } from '@/services/taxonomy/category-service'
import { cn } from '@/ui/cn'
import { Spinner } from '@/ui/spinner'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { ActiveStatus } from './active-status'

export interface CategoryEntryProps {
  category: Category
  isSwitching: boolean
  /**
   * Called without the wanted state, so the owner has to work it out from the category.
   */
  onSwitch: () => void
  /** This category's image is on its way. */
  isUploading: boolean
  /** Another one's is. */
  isUploadBlocked: boolean
  onChooseImage: () => void
}

/**
 * One button serves for adding and for changing the image. Without an image it shows an icon or a
 * spinner in the empty frame; with one, the icon lies over the picture on hover or keyboard focus,
 * and an upload keeps that layer visible with the spinner in it. The picture's `alt` is empty
 * because the button's label already names the category.
 */
function CategoryImage({
  category,
  isUploading,
  isUploadBlocked,
  onChooseImage,
  className,
}: CategoryEntryProps & { className: string }) {
  const { image, name, active } = category
  return (
    <button
      type="button"
      title={image ? 'Change image' : 'Upload image'}
      aria-label={`${image ? 'Change image' : 'Upload image'} of ${name}`}
      disabled={isUploading || isUploadBlocked}
      onClick={onChooseImage}
      className={cn(
        'focus-ring group relative grid shrink-0 place-items-center overflow-hidden text-ink-faint [&_svg]:size-5 [&_svg]:stroke-[1.5]',
        image ? 'bg-canvas' : 'border border-line-strong border-dashed bg-surface enabled:hover:bg-canvas',
        className,
      )}
    >
      {image && (
        <img
          src={image}
          alt=""
          loading="lazy"
          className={cn('absolute inset-0 size-full object-cover', !active && 'opacity-50 grayscale')}
        />
      )}
      {image && (
        <span
          className={cn(
            'absolute inset-0 grid place-items-center bg-ink/50 text-white opacity-0 transition-opacity group-hover:opacity-100 group-focus-visible:opacity-100',
            isUploading && 'opacity-100',
          )}
        >
          {isUploading ? <Spinner /> : <Images aria-hidden="true" />}
        </span>
      )}
      {!image && (isUploading ? <Spinner /> : <ImagePlus aria-hidden="true" />)}
    </button>
  )
}

/**
 * The position follows `category.active` instead of state kept here, and `isSwitching` marks the
 * wait for a change.
 */
function CategorySwitch({ category, isSwitching, onSwitch }: CategoryEntryProps) {
  return (
    <ToggleSwitch
      aria-label={category.name}
      title={category.active ? 'Deactivate category' : 'Activate category'}
      checked={category.active}
      busy={isSwitching}
      onCheckedChange={onSwitch}
    />
  )
}

/**
 * The badge is hidden on small screens, where the switch alone states whether the category is
 * active; an empty description takes up no line.
 */
export function CategoryRow(props: CategoryEntryProps) {
  const { name, description, active } = props.category
  return (
    <li className="flex items-center gap-3 px-4 py-3 sm:gap-4">
      <CategoryImage {...props} className="size-16 rounded-lg" />
      <div className="min-w-0 flex-1">
        <p className={cn('truncate font-medium', active ? 'text-ink' : 'text-ink-faint')}>{name}</p>
        {description && (
          <p className={cn('line-clamp-2 sm:truncate', active ? 'text-ink-soft' : 'text-ink-faint')}>
            {description}
          </p>
        )}
      </div>
      <ActiveStatus active={active} className="w-20 max-sm:hidden" />
      <CategorySwitch {...props} />
    </li>
  )
}

/**
 * The description paragraph is rendered even when empty, unlike in the row, and the badge lies
 * over the image's corner.
 */
export function CategoryCard(props: CategoryEntryProps) {
  const { name, description, active } = props.category
  return (
    <li className="relative flex flex-col overflow-hidden rounded-xl border border-line bg-surface">
      <CategoryImage {...props} className="aspect-[16/9] w-full rounded-t-xl border-0 border-b bg-canvas" />
      <ActiveStatus
        active={active}
        className="absolute top-2 left-2 rounded-md bg-surface/90 px-1.5 py-0.5 text-xs"
      />
      <div className="flex flex-1 items-start gap-3 p-3">
        <div className="min-w-0 flex-1">
          <p className={cn('truncate font-medium', active ? 'text-ink' : 'text-ink-faint')}>{name}</p>
          <p className={cn('line-clamp-2', active ? 'text-ink-soft' : 'text-ink-faint')}>{description}</p>
        </div>
        <CategorySwitch {...props} />
      </div>
    </li>
  )
}
