/*
 * Configures the block editor for posts: which tools it offers, which stored blocks may be opened
 * in it, and which blocks count as worth keeping. The four blocks of this folder join the standard
 * tools, and each gets the same requests object as its config for uploads, product picking and
 * prices. On opening, every stored block passes through editable, which returns a list so that a
 * block can be dropped.
 */
import type { BlockToolConstructable } from '@editorjs/editorjs'
import Embed from '@editorjs/embed'
import Warning from '@editorjs/warning'
import { sanitizeHtml } from '@/services/html-sanitiser'
import { type DocumentBlock, editableBlocks } from '@/shared/block-editor/block-document'
import type { EditorSetup } from '@/shared/block-editor/open-block-editor'
import { standardTools } from '@/shared/block-editor/standard-tools'
import './post-setup.css'
import { isRecord } from '@/foundation/runtime/is-record'
import type { BlockRequests } from './block-requests'
import { ImageGalleryBlock } from './image-gallery-block'
import { ImageUploadBlock } from './image-upload-block'
import { isEmbedPlayer } from './player-addresses'
import { ProductEmbedBlock } from './product-embed-block'
import { VideoUploadBlock } from './video-upload-block'

/**
 * The keys serve both as tool names and as the block types in stored documents. Renaming one would
 * send existing blocks of that type down the path for standard blocks in editable.
 */
const OWN_BLOCKS = {
  productEmbed: ProductEmbedBlock,
  image: ImageUploadBlock,
  gallery: ImageGalleryBlock,
  video: VideoUploadBlock,
}

function editable(block: DocumentBlock): DocumentBlock[] {
  // A block stored without data gets an empty record, so the tools' readers fall back to their
  // defaults.
  const data = block.data ?? {}
  // These never put their data into the page as HTML.
  if (Object.hasOwn(OWN_BLOCKS, block.type)) return [{ ...block, data }]
  // Other types go to the shared rules as a document of one block, and the outcome is spliced into
  // the list by flatMap.
  if (block.type !== 'embed') return editableBlocks({ blocks: [block] })
  // The embed tool frames whatever address is stored.
  return isEmbedPlayer(data.embed)
    ? [{ ...block, data: { ...data, caption: sanitizeHtml(data.caption) } }]
    : []
}

export const postSetup = (requests: BlockRequests): EditorSetup => ({
  tools: {
    ...standardTools({
      header: { placeholder: 'Enter a heading', levels: [1, 2, 3, 4], defaultLevel: 2 },
      paragraph: { placeholder: 'Type here...', preserveBlank: true },
      list: { defaultStyle: 'unordered' },
      quote: { quotePlaceholder: 'Enter a quote', captionPlaceholder: 'Quote author' },
      table: { rows: 2, cols: 3 },
    }),
    warning: {
      class: Warning,
      inlineToolbar: true,
      config: { titlePlaceholder: 'Title', messagePlaceholder: 'Message' },
    },
    embed: {
      class: Embed,
      config: { services: { youtube: true, vimeo: true, instagram: true, twitter: true } },
    },
    ...Object.fromEntries(
      // The editor's type leaves room for a missing config, which these always get.
      Object.entries(OWN_BLOCKS).map(([key, tool]) => [
        key,
        { class: tool as BlockToolConstructable, config: requests },
      ]),
    ),
  },
  // Entries that are no records go first, because editable reads block.type at once.
  editable: ({ blocks }) => blocks.filter((block) => isRecord(block)).flatMap(editable),
  // False just for a paragraph whose text is no string. An empty string passes, which fits
  // preserveBlank above.
  keeps: ({ type, data }) => type !== 'paragraph' || typeof data?.text === 'string',
})
