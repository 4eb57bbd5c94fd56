/*
 * Supplies the two parts that subcategory rows are made of: the image with its upload controls,
 * and the buttons for editing, toggling and deleting. Neither changes data itself; both take their
 * commands from a context that the surrounding tab fills. On compact screens the image loses its
 * overlay buttons, and the actions menu takes over changing and removing the image, so the two
 * parts have to be used together there.
 */
import { ImageMinus, ImagePlus, Images, MoreVertical, Pencil, Trash2 } from 'lucide-react'
import { createContext, use } from 'react'
import type { FiledSubcategory } from '@/services/taxonomy/subcategory-service'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Menu, MenuItem } from '@/ui/menu'
import { Spinner } from '@/ui/spinner'
import { ToggleSwitch } from '@/ui/toggle-switch'

/** What the rows of every view can ask of the tab around them. */
export interface SubcategoryCommands {
  /**
   * Id of the row whose switch is being saved, undefined when there is none. A single id means
   * that one row at a time can show as busy.
   */
  togglingId: string | undefined
  /**
   * Same idea for the image: the row with this id shows a spinner in place of its image buttons.
   */
  uploadingId: string | undefined
  /** Narrow or touched screens gather a row's buttons in a menu. */
  isCompact: boolean
  /**
   * Receives the row as it stands, without the wanted state, so the new state has to be derived
   * from the row's current one.
   */
  toggle: (subcategory: FiledSubcategory) => void
  edit: (subcategory: FiledSubcategory) => void
  remove: (subcategory: FiledSubcategory) => void
  /**
   * Serves a first upload and a replacement alike.
   */
  chooseImage: (id: string) => void
  removeImage: (id: string) => void
}

/**
 * Null marks a missing provider, which the hook below turns into an error.
 */
export const SubcategoryCommandsContext = createContext<SubcategoryCommands | null>(null)

/**
 * Fails at once with a clear message when a row is rendered outside the provider, and spares the
 * components a null check.
 */
function useCommands(): SubcategoryCommands {
  const commands = use(SubcategoryCommandsContext)
  if (!commands) throw new Error('Subcategory rows must be rendered inside SubcategoriesTab')
  return commands
}

/**
 * Shared by the change and remove buttons, which split the overlay evenly between them.
 */
const OVERLAY_BUTTON =
  'focus-ring-inside grid flex-1 place-items-center text-white hover:bg-ink/40 [&_svg]:size-3.5'

export function Thumbnail({
  subcategory: { id, name, image, active },
  className,
}: {
  subcategory: FiledSubcategory
  className: string
}) {
  const { uploadingId, isCompact, chooseImage, removeImage } = useCommands()
  // Compared by id, so an upload in one row leaves the thumbnails of the others usable.
  const isUploading = uploadingId === id
  // Without an image the whole thumbnail is the upload button, on compact screens too. It is
  // disabled during the upload so that a second file cannot be chosen meanwhile.
  if (!image) {
    return (
      <button
        type="button"
        title="Upload image"
        aria-label={`Upload image of ${name}`}
        disabled={isUploading}
        onClick={() => chooseImage(id)}
        className={cn(
          'focus-ring tap-around relative grid shrink-0 place-items-center rounded-md border border-line-strong border-dashed text-ink-faint enabled:hover:bg-canvas enabled:hover:text-ink [&_svg]:size-4 [&_svg]:stroke-[1.5]',
          className,
        )}
      >
        {isUploading ? <Spinner /> : <ImagePlus aria-hidden="true" />}
      </button>
    )
  }
  // The overlay appears on hover or keyboard focus, and stays visible during an upload, when a
  // spinner replaces its buttons. On compact screens it is drawn only while uploading, as hover is
  // of no use to a finger. The image of an inactive subcategory is greyed out.
  return (
    <span className={cn('group/image relative shrink-0 overflow-hidden rounded-md bg-canvas', className)}>
      <img
        src={image}
        alt=""
        loading="lazy"
        className={cn('size-full object-cover', !active && 'opacity-50 grayscale')}
      />
      {(isUploading || !isCompact) && (
        <span
          className={cn(
            'absolute inset-0 flex bg-ink/50',
            !isUploading && 'opacity-0 focus-within:opacity-100 group-hover/image:opacity-100',
          )}
        >
          {isUploading ? (
            <Spinner className="m-auto text-white" />
          ) : (
            <>
              <button
                type="button"
                title="Change image"
                aria-label={`Change image of ${name}`}
                className={OVERLAY_BUTTON}
                onClick={() => chooseImage(id)}
              >
                <Images aria-hidden="true" />
              </button>
              <button
                type="button"
                title="Remove image"
                aria-label={`Remove image of ${name}`}
                className={OVERLAY_BUTTON}
                onClick={() => removeImage(id)}
              >
                <ImageMinus aria-hidden="true" />
              </button>
            </>
          )}
        </span>
      )}
    </span>
  )
}

/**
 * Draws the same commands in two layouts, chosen by the compact flag.
 */
export function RowActions({ subcategory }: { subcategory: FiledSubcategory }) {
  const { togglingId, isCompact, toggle, edit, remove, chooseImage, removeImage } = useCommands()
  const { id, name, active, image } = subcategory
  // Built once because both layouts keep the switch directly in reach. A null status shows as off,
  // and the switch is busy only for the row being saved.
  const toggleSwitch = (
    <ToggleSwitch
      aria-label={name}
      title={active ? 'Deactivate' : 'Activate'}
      checked={Boolean(active)}
      busy={togglingId === id}
      onCheckedChange={() => toggle(subcategory)}
    />
  )
  // The menu also holds the image commands, which the thumbnail does not offer here once an image
  // is set. "Remove image" is left out when there is nothing to remove.
  if (isCompact) {
    return (
      <span className="flex shrink-0 items-center gap-1">
        {toggleSwitch}
        <Menu
          trigger={<IconButton size="sm" label={`More for ${name}`} title="More" icon={<MoreVertical />} />}
        >
          <MenuItem onSelect={() => edit(subcategory)}>
            <Pencil aria-hidden="true" />
            Edit subcategory
          </MenuItem>
          <MenuItem onSelect={() => chooseImage(id)}>
            <Images aria-hidden="true" />
            {image ? 'Change image' : 'Upload image'}
          </MenuItem>
          {image && (
            <MenuItem onSelect={() => removeImage(id)}>
              <ImageMinus aria-hidden="true" />
              Remove image
            </MenuItem>
          )}
          <MenuItem tone="danger" onSelect={() => remove(subcategory)}>
            <Trash2 aria-hidden="true" />
            Delete subcategory
          </MenuItem>
        </Menu>
      </span>
    )
  }
  // With enough room each command has its own button. Image commands are absent because the
  // thumbnail's overlay provides them.
  return (
    <span className="flex shrink-0 items-center gap-1">
      <IconButton
        size="sm"
        label={`Edit subcategory ${name}`}
        title="Edit subcategory"
        icon={<Pencil />}
        onClick={() => edit(subcategory)}
      />
      {toggleSwitch}
      <IconButton
        size="sm"
        label={`Delete subcategory ${name}`}
        title="Delete subcategory"
        icon={<Trash2 />}
        onClick={() => remove(subcategory)}
      />
    </span>
  )
}
