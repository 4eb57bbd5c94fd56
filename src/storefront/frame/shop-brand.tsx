import { Link } from 'react-router'

export function ShopBrand() {
  return (
    <Link
      to="/"
      className="focus-ring tap-height flex w-fit shrink-0 items-center gap-2 rounded-lg text-lg tracking-tight"
    >
      <span
        aria-hidden="true"
        className="grid size-8 place-items-center rounded-lg bg-ink font-bold text-surface"
      >
        B
      </span>
      <span className="font-semibold">
        Brellix <span className="font-normal text-ink-soft">Shop</span>
      </span>
    </Link>
  )
}
