/*
 * Opens the home page with a fixed headline, links to the products and the stores, and two
 * pictures beside them on wide screens. It takes no props and loads no data; only the pictures can
 * be changed, through the build's environment.
 */
import { ArrowRight } from 'lucide-react'
import { Link } from 'react-router'
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EYEBROW, PAGE_WIDTH } from '../frame/shop-styles'
import './home-hero.css'

/**
 * Vite puts the value in at build time, so another picture needs a new build. `??` falls back only
 * when the variable is not set; an empty value counts as set.
 */
const FIRST_PICTURE: string = import.meta.env.VITE_SHOP_HERO_IMAGE_1 ?? '/shop/hero-chair.webp'
const SECOND_PICTURE: string = import.meta.env.VITE_SHOP_HERO_IMAGE_2 ?? '/shop/hero-coffee.webp'
/**
 * The box keeps its shape whatever the file's proportions: 400 pixels wide makes it 500 high, and
 * `object-cover` crops what doesn't fit.
 */
const PICTURE = 'aspect-4/5 w-full rounded-xl object-cover'

export function HomeHero() {
  // The pictures are hidden below the `lg` width, and with `loading="lazy"` a browser doesn't
  // fetch them there. `items-start` lets the second one's top margin set it lower than the first.
  return (
    <section className="overflow-clip bg-canvas">
      <div className={cn(PAGE_WIDTH, 'grid items-center gap-12 py-10 sm:py-16 lg:grid-cols-2')}>
        <div className="shop-hero-text">
          <p className="flex items-center gap-3 text-ink-faint text-xs">
            <span className={EYEBROW}>The New Standard</span> Marketplace 2.0
          </p>
          <h1 className="mt-4 font-semibold text-4xl tracking-tighter sm:text-6xl">
            Curated Excellence. <span className="block text-ink-faint">Delivered Locally.</span>
          </h1>
          <p className="mt-5 max-w-lg text-base text-ink-soft sm:text-lg">
            Experience a new era of shopping with Kenya's verified businesses. Where quality meets convenience
            in a seamless digital space.
          </p>
          <div className="mt-8 flex flex-wrap gap-3 *:rounded-full max-sm:*:flex-1 max-sm:*:px-3">
            <Link to="/products" className={buttonStyles({ variant: 'primary', size: 'lg' })}>
              Start Exploration <ArrowRight aria-hidden="true" className="max-sm:hidden" />
            </Link>
            <Link to="/stores" className={buttonStyles({ size: 'lg' })}>
              View Curators
            </Link>
          </div>
        </div>
        <div className="grid grid-cols-2 items-start gap-5 max-lg:hidden">
          <img src={FIRST_PICTURE} alt="Product" loading="lazy" className={PICTURE} />
          <img src={SECOND_PICTURE} alt="Product" loading="lazy" className={cn(PICTURE, 'mt-12')} />
        </div>
      </div>
    </section>
  )
}
