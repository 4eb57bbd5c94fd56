/*
 * Turns a stored post document into React elements for reading, outside the editor.
 * renderContentBlocks walks the blocks and hands each type and data to renderBlock, which checks
 * every field as it reads it because stored data has no guaranteed shape. Fields that hold HTML go
 * through Html or textOfHtml, both of which sanitise first; addresses and product names go through
 * text and reach React as plain strings.
 */
import { ShoppingCart } from 'lucide-react'
import { createElement, Fragment, type ReactNode } from 'react'
import { isRecord } from '@/foundation/runtime/is-record'
import { sanitizeHtml } from '@/services/html-sanitiser'
import { isBlockDocument, listOf } from '@/shared/block-editor/block-document'
import { ProductPicture } from '@/shared/products/product-picture'
import { buttonStyles } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { SidewaysScroller } from '@/ui/sideways-scroller'

type FormatPrice = (amount: number) => string

/**
 * The tag comes in as a string, so createElement is called directly. Sanitising happens here at
 * each render, which means callers pass the raw stored value.
 */
function Html({ as, value, className }: { as: string; value: unknown; className?: string }) {
  return createElement(as, { className, dangerouslySetInnerHTML: { __html: sanitizeHtml(value) } })
}

/**
 * Gives '' for anything but a string, so that `||` can fall through to the next choice. Markup is
 * left in, and React shows it as literal characters.
 */
const text = (value: unknown) => (typeof value === 'string' ? value : '')
/**
 * For places that take plain text, such as an alt attribute. Parsing removes tags and decodes
 * entities: "Tom &amp; <b>Co</b>" gives "Tom & Co".
 */
const textOfHtml = (value: unknown) =>
  new DOMParser().parseFromString(sanitizeHtml(value), 'text/html').body.textContent ?? ''

/** For lists whose entries have no identity but their place. */
const each = (list: unknown, render: (entry: unknown, index: number) => ReactNode) =>
  createElement(Fragment, null, ...listOf(list).map(render))

/**
 * Indexed by the heading level less one, so it needs an entry for each level that renderBlock
 * accepts: level 2 reads HEADINGS[1], 'text-xl'.
 */
const HEADINGS = ['text-2xl', 'text-xl', 'text-lg', 'text-base']

/** Looks like the shopper's button and does nothing in a preview. */
export function AddToCart() {
  return (
    <span className={buttonStyles({ size: 'sm', variant: 'primary' })}>
      <ShoppingCart aria-hidden="true" />
      Add to Cart
    </span>
  )
}

function renderBlock(type: string, data: Record<string, unknown>, formatPrice: FormatPrice): ReactNode {
  switch (type) {
    case 'header': {
      // Compares strictly, so 5, a missing level and the string "3" all become 2. This also keeps
      // the tag name built below within h1 to h4.
      const level = [1, 2, 3, 4].find((known) => known === data.level) ?? 2
      return (
        <Html as={`h${level}`} value={data.text} className={`pt-2 font-semibold ${HEADINGS[level - 1]}`} />
      )
    }
    case 'paragraph':
      return <Html as="p" value={data.text} />
    case 'list': {
      // An item is either the HTML itself or a record with the HTML in `content`.
      const items = each(data.items, (item) => <Html as="li" value={isRecord(item) ? item.content : item} />)
      return data.style === 'ordered' ? (
        <ol className="list-decimal pl-6">{items}</ol>
      ) : (
        <ul className="list-disc pl-6">{items}</ul>
      )
    }
    // The footer is left out when nothing of the caption survives sanitising, so no lone dash
    // appears. The dash is added to the raw caption, and Html sanitises the two together.
    case 'quote':
      return (
        <blockquote className="rounded-r-lg border-brand-600 border-l-4 bg-brand-50 px-4 py-3">
          <Html as="p" value={data.text} className="italic" />
          {sanitizeHtml(data.caption) && (
            <Html as="footer" value={`— ${text(data.caption)}`} className="text-ink-soft text-sm" />
          )}
        </blockquote>
      )
    case 'delimiter':
      return <p className="text-center text-ink-faint">• • •</p>
    case 'warning':
      return (
        <Notice tone="warning" title={textOfHtml(data.title)}>
          <Html as="p" value={data.message} />
        </Notice>
      )
    // Cells of the first row become headings when withHeadings is exactly true; a truthy value
    // such as "true" leaves them ordinary cells.
    case 'table':
      return (
        <SidewaysScroller>
          <table className="w-full text-left text-sm [&_:is(td,th)]:border [&_:is(td,th)]:border-line [&_:is(td,th)]:px-3 [&_:is(td,th)]:py-2 [&_th]:bg-canvas">
            <tbody>
              {each(data.content, (row, index) => (
                <tr>
                  {each(row, (cell) => (
                    <Html as={index === 0 && data.withHeadings === true ? 'th' : 'td'} value={cell} />
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </SidewaysScroller>
      )
    // The address in `file` wins when both are present. The caption is reduced to text because it
    // serves as the alt text too.
    case 'image': {
      const caption = textOfHtml(data.caption)
      const url = text(isRecord(data.file) && data.file.url) || text(data.url)
      return (
        <figure>
          {url && <img src={url} alt={caption || 'Blog image'} className="w-full rounded-lg" />}
          {caption && <figcaption className="mt-2 text-center text-ink-soft text-sm">{caption}</figcaption>}
        </figure>
      )
    }
    case 'productEmbed':
      // Without an id no product was chosen, and the reader should not see an empty card.
      if (!data.productId) return null
      return (
        <div className="flex flex-wrap items-center gap-4 rounded-xl border border-line p-3">
          <ProductPicture url={text(data.productImage)} className="w-20" />
          <div className="min-w-24 flex-1">
            <p className="font-semibold">{text(data.productName) || 'Unknown Product'}</p>
            <p className="text-ink-soft tabular-nums">{formatPrice(Number(data.productPrice) || 0)}</p>
          </div>
          <AddToCart />
        </div>
      )
    default:
      // Types without a case, gallery and video among them, end here and are left out of the
      // result.
      return null
  }
}

/** One element for each block that can be shown. A malformed block yields nothing and stops no other. */
export function renderContentBlocks(content: unknown, formatPrice: FormatPrice): ReactNode[] {
  if (!isBlockDocument(content))
    return [
      <p key="none" className="text-ink-faint italic">
        No content available
      </p>,
    ]
  return content.blocks.flatMap((block, index) => {
    const renderedBlock = isRecord(block) && renderBlock(block.type, block.data ?? {}, formatPrice)
    // Computed before the entry is known to be usable, hence the `?.` for null. A block without an
    // id is keyed by its place, such as block-3.
    const key = block?.id ?? `block-${index}`
    return renderedBlock ? [<Fragment key={key}>{renderedBlock}</Fragment>] : []
  })
}
