import type { API, BlockAPI, BlockTool } from '@editorjs/editorjs'
import { box } from './block-elements'
import type { BlockRequests, BlockUploadResult } from './block-requests'

export interface OwnBlockOptions {
  data: Record<string, unknown>
  api: API
  block: BlockAPI
  config: BlockRequests
}

/** A stored field as text without markup. The editor's own sanitiser would turn each "&" of a name or URL into "&amp;". */
export const plain = (value: unknown) =>
  typeof value === 'string' ? value.replace(/<\/?[a-z!][^>]*>/gi, '') : ''

export const storedCaption = (value: unknown) => (typeof value === 'string' ? value : '')

export const CAPTION_MARKUP = { b: true, i: true, a: { href: true } }

/** What the product, image, gallery and video blocks share: data that is always current, drawn into one wrapper. */
export abstract class OwnBlock<Data extends object> implements BlockTool {
  static readonly isReadOnlySupported = true
  static readonly enableLineBreaks = false

  protected abstract data: Data
  protected readonly wrapper = box('own-block my-4')

  constructor(protected readonly options: OwnBlockOptions) {}

  protected abstract view(): Node

  render(): HTMLElement {
    this.wrapper.replaceChildren(this.view())
    return this.wrapper
  }

  save(): Data {
    return this.data
  }

  protected change(changes: Partial<Data>): void {
    Object.assign(this.data, changes)
    this.render()
  }

  /** By its own index: the editor's current block may be another one. */
  protected deleteSelf(): void {
    const { api, block } = this.options
    api.blocks.delete(api.blocks.getBlockIndex(block.id))
  }

  /** The uploaded file's address, or '' after a failure. */
  protected async addressOf(upload: Promise<BlockUploadResult>): Promise<string> {
    const { url, error } = await upload
    if (error) console.error('Upload failed:', error)
    return url
  }
}
