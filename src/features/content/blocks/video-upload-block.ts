/*
 * Draws a video block that is filled by an upload or by a pasted link. While it has neither an
 * address nor an embed code, view shows two tabs; afterwards it shows a player with a caption
 * field and a remove button. A YouTube or Vimeo link is stored as its player address, any other
 * link as a direct video address.
 */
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
  textField,
  uploading,
} from './block-elements'
import { CAPTION_MARKUP, OwnBlock, plain, storedCaption } from './own-block'
import { convertToEmbedUrl, isVideoPlayer } from './player-addresses'

const PLAYER_PERMISSIONS =
  'accelerometer; autoplay; clipboard-write; encrypted-media; gyroscope; picture-in-picture'

const videoData = (stored: Record<string, unknown>) => ({
  url: plain(stored.url),
  caption: storedCaption(stored.caption),
  type: plain(stored.type) || 'upload',
  embedCode: plain(stored.embedCode),
})
type VideoBlockData = ReturnType<typeof videoData>

export class VideoUploadBlock extends OwnBlock<VideoBlockData> {
  static readonly toolbox = { title: 'Video', icon: ICONS.video }
  static readonly sanitize = { url: true, type: true, embedCode: true, caption: CAPTION_MARKUP }

  protected data = videoData(this.options.data)
  /**
   * Which tab is open belongs to the view and not to data, so it is not saved with the post.
   */
  private tab: 'upload' | 'embed' = 'upload'

  private handleFileUpload = async ([file]: File[]) => {
    if (!file) return
    this.wrapper.replaceChildren(uploading('Uploading video...'))
    const url = await this.addressOf(this.options.config.uploadVideo(file))
    // A failed upload changes no field, but the redraw replaces the progress notice.
    this.change(url ? { url, type: 'upload' } : {})
  }

  private handleEmbed(link: string) {
    if (!link) return
    const player = convertToEmbedUrl(link)
    this.change(player ? { url: player, type: 'embed' } : { url: plain(link), type: 'upload' })
  }

  private renderPlaceholder() {
    const tab = (key: typeof this.tab, label: string) => {
      const open = () => {
        this.tab = key
        // The redraw discards the old nodes, so the field to focus is looked up in the wrapper
        // that render returns.
        this.render().querySelector<HTMLElement>('input')?.focus()
      }
      return button([label], open, { chosen: this.tab === key })
    }
    const choose = () => chooseFiles('video/mp4,video/webm,video/ogg', false, this.handleFileUpload)
    // May name `field` before its declaration, because it runs on a later click or from the field
    // itself.
    const embed = () => this.handleEmbed(field.value.trim())
    const field = textField('Paste YouTube, Vimeo, or video URL...', embed)
    return box(
      'flex flex-col gap-2',
      box('flex gap-2', tab('upload', 'Upload Video'), tab('embed', 'Embed URL')),
      this.tab === 'upload'
        ? placeholder(choose, icon('video'), 'Click to upload a video', hint('MP4, WebM up to 100MB'))
        : box('flex items-center gap-2', field, button(['Embed Video'], embed)),
    )
  }

  protected view() {
    const { url, embedCode } = this.data
    if (!url && !embedCode) return this.renderPlaceholder()
    // The address decides between frame and video element, whatever `type` says. A block with just
    // an embedCode gets a video element without a src.
    const player = isVideoPlayer(url)
      ? element('iframe', {
          src: url,
          title: 'Video',
          allow: PLAYER_PERMISSIONS,
          allowFullscreen: true,
          className: 'aspect-video w-full',
        })
      : element('video', { ...(url && { src: url }), controls: true, className: 'w-full' })
    const remove = button([icon('bin')], () => this.deleteSelf(), { title: 'Remove video', danger: true })
    return box(
      '',
      box('group relative overflow-hidden rounded-lg bg-ink', player, overlay('top-2 right-2', remove)),
      captionField(this.data),
    )
  }
}
