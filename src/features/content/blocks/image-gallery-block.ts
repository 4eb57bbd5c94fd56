/*
 * An editor block that shows pictures in a grid of two, three or four columns. Saved data is
 * rebuilt field by field on load, and later edits go through `change` with the part that differs.
 * Picked and dropped files take the same path: images are kept, uploaded one after another and
 * appended. `view` builds the whole block from the current data, including the controls to remove
 * a picture, switch the layout or delete the gallery.
 */
import { IMAGE_ACCEPT } from '@/foundation/files/image-types'
import { isRecord } from '@/foundation/runtime/is-record'
import { listOf } from '@/shared/block-editor/block-document'
import { isImageFile, nameWithoutExtension } from '../image-files'
import {
  box,
  button,
  chooseFiles,
  element,
  ICONS,
  icon,
  overlay,
  placeholder,
  takeDrops,
} from './block-elements'
import { OwnBlock, plain } from './own-block'

/**
 * The keys are what a saved gallery stores, such as `3-col`; renaming one would make existing
 * galleries fall back to the default width.
 */
const GALLERY_LAYOUTS = [2, 3, 4].map((columns) => ({
  key: `${columns}-col`,
  label: `${columns} Columns`,
  icon: '▫'.repeat(columns),
  columns,
}))

/**
 * Copies just these three fields, so anything else in a saved picture is dropped. New uploads pass
 * through it too, which gives them the same shape.
 */
const pictureData = ({ url, caption, alt }: Record<string, unknown>) => ({
  url: plain(url),
  caption: plain(caption),
  alt: plain(alt),
})

interface GalleryBlockData {
  images: ReturnType<typeof pictureData>[]
  layout: string
}

export class ImageGalleryBlock extends OwnBlock<GalleryBlockData> {
  static readonly toolbox = { title: 'Gallery', icon: ICONS.squares }
  static readonly sanitize = { images: true, layout: true }

  /**
   * Field initialisers run after the parent constructor, which must therefore have set `options`.
   * Entries that aren't records are skipped, and a missing layout becomes three columns.
   */
  protected data: GalleryBlockData = {
    images: listOf(this.options.data.images).filter(isRecord).map(pictureData),
    layout: plain(this.options.data.layout) || '3-col',
  }
  /**
   * The tail of the upload chain; each new file is hooked on behind it, even one from a later
   * selection.
   */
  private queue = Promise.resolve()

  /** One at a time, so that the pictures arrive in the order in which they were chosen. */
  private handleFileUpload = (files: File[]) => {
    // Needed mainly for drops, which can contain files of any type.
    for (const file of files.filter(isImageFile)) {
      this.queue = this.queue.then(async () => {
        const url = await this.addressOf(this.options.config.uploadImage(file))
        // Without an address nothing is added, and the queue moves on to the next file. The
        // picture list is read only now, after the upload, so pictures added or removed in the
        // meantime are respected.
        if (url)
          this.change({
            images: [...this.data.images, pictureData({ url, alt: nameWithoutExtension(file) })],
          })
      })
    }
  }

  protected view() {
    const { images, layout } = this.data
    const tiles = images.map(({ url, alt, caption }, index) => {
      // Removes by position, not address, so one of two identical pictures can go while the other
      // stays. The list is the one this view was built from, so the view has to be rebuilt after
      // each change.
      const remove = () => this.change({ images: images.filter((_, other) => other !== index) })
      return box(
        'group relative overflow-hidden rounded-lg',
        element('img', { src: url, alt, className: 'aspect-square w-full object-cover' }),
        overlay(
          'inset-0 bg-ink/50 pointer-coarse:bg-transparent',
          button([icon('bin')], remove, { title: 'Remove image', danger: true }),
        ),
        caption !== '' &&
          box('absolute inset-x-0 bottom-0 truncate bg-ink/70 px-2 text-white text-xs', caption),
      )
    })
    const choose = () => chooseFiles(IMAGE_ACCEPT, true, this.handleFileUpload)
    const grid = box(
      'grid w-full items-start gap-3',
      ...tiles,
      takeDrops(placeholder(choose, icon('plus'), 'Add Image'), this.handleFileUpload),
    )
    // An unknown layout is drawn with three columns and leaves no layout button chosen; the stored
    // value isn't touched.
    const columns = GALLERY_LAYOUTS.find(({ key }) => key === layout)?.columns ?? 3
    // `minmax(0, 1fr)` lets columns shrink below the width of their content, so a long caption is
    // cut off instead of widening its column.
    grid.style.gridTemplateColumns = `repeat(${columns}, minmax(0, 1fr))`
    const layouts = GALLERY_LAYOUTS.map(({ key, label, icon }) =>
      button([icon], () => this.change({ layout: key }), { title: label, chosen: key === layout }),
    )
    return box(
      'flex flex-col items-start gap-3',
      box('flex flex-wrap items-center gap-2 text-ink-soft', 'Gallery Layout:', ...layouts),
      grid,
      images.length > 0 && button(['Delete Gallery'], () => this.deleteSelf()),
    )
  }
}
