import type { ComponentProps, ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { StaticRouter } from 'react-router'
import { HomeFirstView } from '@/site/home/home-first-view'
import { ProductFirstView } from '@/storefront/catalogue/product/product-first-view'

// What the server writes into a page, so that there is something to see before the scripts have loaded. Links work by
// then, buttons don't.
const write = (path: string, view: ReactNode) =>
  renderToStaticMarkup(
    <StaticRouter location={path}>
      <div data-first-view="" className="[&_button]:pointer-events-none">
        {view}
      </div>
    </StaticRouter>,
  )

export const writeHome = () => write('/', <HomeFirstView />)

export const writeProduct = (sent: ComponentProps<typeof ProductFirstView>) =>
  write(`/product/${sent.product.product_slug}`, <ProductFirstView {...sent} />)
