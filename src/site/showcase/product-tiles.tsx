/**
 * Shows three fixed sample products as tiles with an image, a name and a price.
 */
const PRODUCTS = [
  { image: '/landing/rec-shell.png', name: 'Wool shell', price: '$128' },
  { image: '/landing/rec-sock.png', name: 'Trail sock', price: '$18' },
  { image: '/landing/rec-beanie.png', name: 'Beanie', price: '$32' },
]

/**
 * With `decorative` the alt text is empty, so screen readers skip the images; the name is still
 * there as text under each one.
 */
export function ProductTiles({ decorative = false }: { decorative?: boolean }) {
  return (
    <div className="grid grid-cols-3 gap-3 text-[13px]">
      {PRODUCTS.map(({ image, name, price }) => (
        <div key={name}>
          <img
            src={image}
            alt={decorative ? '' : name}
            loading="lazy"
            className="mb-2 aspect-square w-full rounded-[10px]"
          />
          <div className="font-medium">{name}</div>
          <div className="lp-mono show-muted">{price}</div>
        </div>
      ))}
    </div>
  )
}
