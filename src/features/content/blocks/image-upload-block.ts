/*
 * Draws an image block in the editor and keeps its address, caption, alt text and width preset.
 * Stored fields pass through imageData, and view then shows either a placeholder that takes a
 * chosen or dropped file, or the picture with its controls. Uploads, size choices and Replace all
 * end in change, which updates the data and redraws the wrapper.
 */
import { IMAGE_ACCEPT } from '@/foundation/files/image-types'
import { IMAGE_HINT, isImageFile, nameWithoutExtension } from '../image-files'
import {
  box,
  button,
  captionField,
  chooseFiles,
  element,
  hint,
  ICONS,
  icon,
  overlay,
  placeholder,
  takeDrops,
  uploading,
} from './block-elements'
import { CAPTION_MARKUP, OwnBlock, plain, storedCaption } from './own-block'

const IMAGE_SIZE_PRESETS = [
  { key: 'small', name: 'Small', label: 'S', width: '33%' },
  { key: 'medium', name: 'Medium', label: 'M', width: '50%' },
  { key: 'large', name: 'Large', label: 'L', width: '75%' },
  { key: 'full', name: 'Full', label: 'Full', width: '100%' },
]

/**
 * Object() lets a missing `file` be read without throwing: Object(undefined).url is undefined,
 * which plain turns into ''. Called with {}, it gives an empty block of size 'full', which is how
 * Replace resets the block.
 */
const imageData = (stored: Record<string, unknown>) => ({
  // Documents written elsewhere hold the address in `file`.
  url: plain(stored.url) || plain(Object(stored.file).url),
  caption: storedCaption(stored.caption),
  alt: plain(stored.alt),
  size: plain(stored.size) || 'full',
})
type ImageBlockData = ReturnType<typeof imageData>

export class ImageUploadBlock extends OwnBlock<ImageBlockData> {
  static readonly toolbox = { title: 'Image', icon: ICONS.picture }
  static readonly sanitize = { url: true, alt: true, size: true, caption: CAPTION_MARKUP }

  /**
   * The base constructor has set options by the time this initialiser runs.
   */
  protected data = imageData(this.options.data)

  private handleFileUpload = async ([file]: File[]) => {
    // Takes the first file and ignores the rest of a multiple drop.
    if (!file || !isImageFile(file)) return
    // Touches the wrapper alone, so a save during the upload still returns the old data.
    this.wrapper.replaceChildren(uploading('Uploading image...'))
    const url = await this.addressOf(this.options.config.uploadImage(file))
    // After a failure the empty change alters no field, but its redraw swaps the progress notice
    // for the placeholder.
    this.change(url ? { url, alt: plain(nameWithoutExtension(file)) } : {})
  }

  protected view() {
    const { url, alt, size } = this.data
    if (!url) {
      const choose = () => chooseFiles(IMAGE_ACCEPT, false, this.handleFileUpload)
      return takeDrops(
        placeholder(choose, icon('upload'), 'Click to upload an image', hint(IMAGE_HINT)),
        this.handleFileUpload,
      )
    }
    const sizes = IMAGE_SIZE_PRESETS.map(({ key, name, label, width }) =>
      button([label], () => this.change({ size: key }), {
        title: `${name} (${width})`,
        chosen: key === size,
      }),
    )
    const figure = box(
      'mx-auto min-w-48 max-w-full',
      box(
        'group relative min-h-28 overflow-hidden rounded-lg',
        element('img', { src: url, alt, className: 'w-full' }),
        overlay(
          'inset-0 content-center bg-ink/60 pointer-coarse:bg-transparent',
          box('flex w-full justify-center gap-1', ...sizes),
          button([icon('upload'), 'Replace'], () => this.change(imageData({}))),
          button([icon('bin'), 'Remove'], () => this.deleteSelf(), { danger: true }),
        ),
      ),
      captionField(this.data),
    )
    // A stored 'medium' gives 50%; a key without a preset falls back to 100% and marks no size
    // button as chosen.
    figure.style.width = IMAGE_SIZE_PRESETS.find(({ key }) => key === size)?.width ?? '100%'
    return figure
  }
}
