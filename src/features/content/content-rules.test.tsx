// @vitest-environment jsdom
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import type { OwnBlockOptions } from './blocks/own-block'
import { convertToEmbedUrl, isVideoPlayer } from './blocks/player-addresses'
import { ProductEmbedBlock } from './blocks/product-embed-block'
import { renderContentBlocks } from './blocks/render-content-blocks'
import { sanitizeBlockContent } from './blocks/sanitize-block-content'
import { cardPlacement } from './lookbooks/hotspot-geometry'
import { buildProductUrl, productLinkSlug } from './product-links'

// The first three rows are accepted: a bare domain gains https and loses its trailing slashes, and
// a pattern without a leading slash gets one. The rest are refused, including a script scheme
// hidden behind a space and a tab. A refused domain discards the pattern too: '/{slug}' gives the
// default /products/ path.
test.each([
  ['/shop/{slug}', null, '/shop/blue-mug-3f9a2'],
  ['/shop/{slug}', 'shop.example//', 'https://shop.example/shop/blue-mug-3f9a2'],
  ['{slug}', 'http://shop.example', 'http://shop.example/blue-mug-3f9a2'],
  ['javascript:alert(1)//{slug}', null, '/products/blue-mug-3f9a2'],
  [' java\tscript:alert(1)', null, '/products/blue-mug-3f9a2'],
  ['/{slug}', 'javascript:alert(1)', '/products/blue-mug-3f9a2'],
])('the pattern %j on %j links to %s', (product_url_pattern, storefront_domain, link) => {
  const settings = { use_product_slugs: true, product_url_pattern, storefront_domain }
  // The slug joins the cleaned name to the first five characters of the id, 3f9a2, which keeps
  // products with equal names apart.
  const slug = productLinkSlug('Blue Mug!', '3f9a2c71')
  expect(buildProductUrl(settings, slug)).toBe(link)
  // With slugs switched off, neither the pattern nor the domain has any effect on the link.
  expect(buildProductUrl({ ...settings, use_product_slugs: false }, slug)).toBe('/products/blue-mug-3f9a2')
})

// Null means the link is not framed. The refused rows contain a known host name in the path or a
// comment, or climb out of the embed path with dots.
test.each([
  ['https://www.youtube.com/watch?v=abcdefghijk&t=4', 'https://www.youtube.com/embed/abcdefghijk'],
  ['youtu.be/abcdefghijk', 'https://www.youtube.com/embed/abcdefghijk'],
  ['https://vimeo.com/123', 'https://player.vimeo.com/video/123'],
  ['https://vimeo.com/channels/staff/123', null],
  ['javascript:alert(1)//vimeo.com', null],
  ['https://evil.example/youtube.com', null],
  ['https://www.youtube.com/embed/../redirect', null],
  ['https:www.youtube.com/../embed/page', null],
])('%s is framed as %s', (link, player) => {
  expect(convertToEmbedUrl(link)).toBe(player)
  // An accepted link is checked in its converted form and a refused one as typed, so the player
  // check must reject everything the conversion rejects.
  expect(isVideoPlayer(player ?? link)).toBe(player !== null)
})

// Coordinates are x, then y. At x 10 the card opens to the right for y 40 but on top for y 61, so
// a low hotspot overrides the sideways choice.
test.each([
  [80, 20, 'bottom', 'end'],
  [50, 60, 'bottom', 'center'],
  [10, 40, 'right', 'center'],
  [71, 50, 'left', 'center'],
  [10, 61, 'top', 'start'],
])('the card of a hotspot at %d, %d opens at its %s', (x, y, side, align) => {
  expect(cardPlacement({ x, y })).toEqual({ side, align })
})

test("a product block shows its price in the open store's currency", () => {
  // The cast allows a partial options object holding just the data and the price formatter.
  const block = new ProductEmbedBlock({
    data: { productId: 'mug', productName: 'Mug', productPrice: 450 },
    config: { formatPrice: (amount: number) => `KSh ${amount}` },
  } as unknown as OwnBlockOptions)
  expect(block.render().textContent).toContain('MugKSh 450')
})

const BAD = '<b onclick="x()">A &amp; B</b>'
/**
 * Mixes markup carrying an event handler with wrong shapes: a null block, missing data, a number
 * among list items and a table row that is a string.
 */
const hostile = {
  blocks: [
    null,
    { type: 'paragraph', data: null },
    { type: 'header', data: { text: BAD, level: 6 } },
    { type: 'warning', data: { title: BAD, message: BAD } },
    { type: 'list', data: { items: [BAD, 4, { content: BAD, items: [{ content: BAD }] }] } },
    { type: 'table', data: { withHeadings: true, content: [[BAD], 'no row'] } },
    { type: 'quote', data: { text: BAD, caption: BAD } },
    { type: 'productEmbed', data: {} },
  ],
}

test('every text of a document is sanitised before it is stored', () => {
  // The expected value is the same document with the handler cut out of its JSON text, where
  // quotes are escaped. Everything else must survive, including the null block, the number 4 and
  // the odd table row.
  expect(sanitizeBlockContent(hostile)).toEqual(
    JSON.parse(JSON.stringify(hostile).replaceAll(' onclick=\\"x()\\"', '')),
  )
  expect(sanitizeBlockContent({ blocks: 'text' })).toEqual({ blocks: 'text' })
})

test('a hostile or malformed document is rendered safely', () => {
  const html = renderToStaticMarkup(renderContentBlocks(hostile, String))
  // A level 6 header comes out as h2, and the existing &amp; must not be escaped a second time.
  // The product block without data must offer no cart button.
  expect(html).toMatch(/<h2[^>]*><b>A &amp; B<\/b><\/h2>.*<th>.*— <b>A/)
  expect(html).not.toMatch(/onclick|&amp;amp;|Add to Cart/)
  expect(renderToStaticMarkup(renderContentBlocks(null, String))).toContain('No content available')
})
