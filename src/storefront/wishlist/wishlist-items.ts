/*
 * Loads and changes the wishlist, in a list stored under one key for a guest and through the
 * profile service for a signed-in shopper. Each exported operation takes `signedIn` and resolves
 * to the whole list as it stands afterwards, in one shape for both. Loading for a signed-in
 * shopper first moves the guest entries to the account and then reads the account, so that the
 * result includes them.
 */
import { getCurrentOffers, isUnavailable, readGuestList, saveGuestList } from '../account/guest-list'
import { shopperProfileService, type WishlistEntry } from '../account/shopper-profile-service'
import type { CartProduct } from '../cart/cart-summary'
import { variantLabel } from '../catalogue/product-row'

export const GUEST_WISHLIST_STORAGE_KEY = 'brellix_shop_guest_wishlist'
const MAX_ITEMS = 200

/** A guest's stored entry. A signed-in shopper's entries are shown in the same shape. */
export interface GuestWishlistItem {
  productId: string
  /** The size that was saved; older entries have none, and show the product's first. */
  variantId?: string
  storeId: string
  productName: string
  size?: string | null
  storeName: string
  price: number
  imageUrl?: string
  /** Empty for a product that is no longer on sale. */
  slug: string
  addedAt: string
}

/**
 * A null product gives a placeholder with price 0 and an empty slug, and the empty slug is what
 * makes the list hide the price.
 */
const describe = (product: CartProduct | null) => ({
  productName: product?.product_name ?? 'Product Unavailable',
  size: product && variantLabel(product),
  storeName: product?.store_name ?? '',
  price: product?.final_price ?? 0,
  imageUrl: product?.variant_image ?? undefined,
  slug: product?.product_slug ?? '',
})

/**
 * An entry saved without a size takes the variant of its product.
 */
const itemOf = (entry: WishlistEntry): GuestWishlistItem => ({
  productId: entry.product_id,
  variantId: entry.variant_id ?? entry.product?.variant_id,
  storeId: entry.store_id,
  addedAt: entry.created_at,
  ...describe(entry.product),
})

const readGuestWishlist = () => readGuestList<GuestWishlistItem>(GUEST_WISHLIST_STORAGE_KEY)
const saveGuestWishlist = (items: GuestWishlistItem[]) => saveGuestList(GUEST_WISHLIST_STORAGE_KEY, items)
const dropGuestItem = (productId: string) =>
  saveGuestWishlist(readGuestWishlist().filter((item) => item.productId !== productId))
const getAccountWishlist = async () => (await shopperProfileService.getWishlist()).map(itemOf)

async function loadGuestWishlist(): Promise<GuestWishlistItem[]> {
  const storedItems = readGuestWishlist()
  // Offers are paired with items by position: `offers[index]` belongs to `storedItems[index]`.
  const offers = await getCurrentOffers(storedItems)
  if (offers.length === 0) return readGuestWishlist()
  const offerOf = new Map(storedItems.map((item, index) => [item.productId, offers[index]]))
  // The list is read again after the wait, so that entries added or removed meanwhile aren't
  // overwritten by the older copy. An entry added meanwhile has no offer in the map and stays as
  // it is.
  return saveGuestWishlist(
    readGuestWishlist().map((item) => {
      const offer = offerOf.get(item.productId)
      return offer === undefined
        ? item
        : { ...item, variantId: offer?.variant_id ?? item.variantId, ...describe(offer) }
    }),
  )
}

/** An entry that fails stays for the next try, unless its product is no longer on sale. */
async function moveGuestWishlist(): Promise<void> {
  // The loop walks the list as read at the start, while `dropGuestItem` reads and saves the stored
  // one afresh, so dropping an entry doesn't disturb the loop.
  for (const { productId, variantId } of readGuestWishlist()) {
    try {
      await shopperProfileService.addToWishlist(productId, variantId)
    } catch (error) {
      console.error('Error migrating wishlist item:', error)
      // `continue` skips the drop below, which keeps the entry stored.
      if (!isUnavailable(error)) continue
    }
    dropGuestItem(productId)
  }
}

export async function loadWishlist(signedIn: boolean): Promise<GuestWishlistItem[]> {
  if (!signedIn) return loadGuestWishlist()
  await moveGuestWishlist()
  return getAccountWishlist()
}

export async function addWishlistItem(signedIn: boolean, product: CartProduct): Promise<GuestWishlistItem[]> {
  const { product_id: productId, variant_id: variantId, store_id: storeId } = product
  if (signedIn) return shopperProfileService.addToWishlist(productId, variantId).then(getAccountWishlist)
  // Taking out the product's old entry first means that saving it again moves it to the end with a
  // new date. It also leaves room in a full list: with 200 saved, a product among them leaves 199
  // others and passes, while a new one meets 200 and throws.
  const others = readGuestWishlist().filter((item) => item.productId !== productId)
  if (others.length >= MAX_ITEMS) throw new Error('Your wishlist is full.')
  return saveGuestWishlist([
    ...others,
    { productId, variantId, storeId, addedAt: new Date().toISOString(), ...describe(product) },
  ])
}

export async function removeWishlistItem(signedIn: boolean, productId: string): Promise<GuestWishlistItem[]> {
  if (signedIn) return shopperProfileService.removeFromWishlist(productId).then(getAccountWishlist)
  return dropGuestItem(productId)
}

export async function clearWishlistItems(signedIn: boolean): Promise<GuestWishlistItem[]> {
  // The result is known to be empty, so the account isn't read again.
  if (signedIn) return shopperProfileService.clearWishlist().then(() => [])
  return saveGuestWishlist([])
}
