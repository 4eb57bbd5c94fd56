/*
 * Lets an editor pick a product and shows it as a card drawn from the copied fields, without
 * asking the catalogue again. Stored data, a fresh pick and Remove all go through productData, so
 * the block has the same complete shape in each case. An empty productId means that nothing is
 * chosen and brings the placeholder back.
 */
import { box, button, element, ICONS, icon, placeholder } from './block-elements'
import { OwnBlock, plain } from './own-block'

/**
 * A price that is no number becomes 0 and "12.5" becomes 12.5. An empty image address becomes
 * null.
 */
const productData = (stored: Record<string, unknown>) => ({
  productId: plain(stored.productId),
  productName: plain(stored.productName),
  productImage: plain(stored.productImage) || null,
  productPrice: Number(stored.productPrice) || 0,
  displayType: plain(stored.displayType) || 'card',
})
type ProductEmbedData = ReturnType<typeof productData>

/** A product card, with a copy of the product's name, picture and price as they were when it was chosen. */
export class ProductEmbedBlock extends OwnBlock<ProductEmbedData> {
  static readonly toolbox = { title: 'Product', icon: ICONS.bag }
  static readonly sanitize = { productId: true, productName: true, productImage: true, displayType: true }

  protected data = productData(this.options.data)

  /**
   * A pick replaces the whole copy, not just the id, so no name or price of the former product is
   * left. As displayType is not passed, it returns to 'card'.
   */
  private openProductPicker = () =>
    this.options.config.pickProduct(({ id, name, image, selling_price }) =>
      this.change(
        productData({ productId: id, productName: name, productImage: image, productPrice: selling_price }),
      ),
    )

  protected view() {
    const { productId, productName, productImage, productPrice } = this.data
    if (!productId) return placeholder(this.openProductPicker, icon('bag'), 'Click to embed a product')
    // Shared by the picture and the icon shown for a missing one, so the card keeps its layout.
    const frame = 'size-20 shrink-0 rounded-lg bg-ink/6'
    return box(
      'flex flex-wrap items-center gap-3 rounded-lg border border-line p-3 transition hover:-translate-y-px hover:shadow-pop',
      productImage
        ? element('img', { src: productImage, alt: productName, className: `${frame} object-cover` })
        : box(`${frame} grid place-items-center text-ink-faint`, icon('box')),
      box(
        'min-w-24 flex-1',
        element('h4', { className: 'font-semibold' }, productName),
        box('text-ink-soft tabular-nums', this.options.config.formatPrice(productPrice)),
      ),
      box(
        'flex flex-col gap-1',
        button(['Change'], this.openProductPicker),
        button(['Remove'], () => this.change(productData({}))),
      ),
    )
  }
}
