/*
 * Renders the top of a product's page from the data handed in, using the same overview component
 * as its styles and variants call for. It supplies a query client and the deployment's branding as
 * contexts, and puts plain boxes where the header's controls would be.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import {
  type DeploymentBranding,
  DeploymentConfigContext,
  STANDARD_DEPLOYMENT,
} from '@/foundation/deployment/use-deployment-config'
import { inSizeOrder } from '@/services/products/size-order'
import { ShopBrand } from '../../frame/shop-brand'
import { HEADER_ROWS } from '../../frame/shop-styles'
import type { SentProduct } from '../sent-product'
import { PRODUCT_BAR, PRODUCT_PAGE, ProductOverview } from './product-overview'

/**
 * The product links call `useQueryClient`, which throws without a provider. All renders share this
 * one client, so nothing that belongs to one shopper should be put into it.
 */
const queries = new QueryClient()

/** The top of a product's page, to be looked at until the page's scripts are there. */
export function ProductFirstView({
  product,
  variants,
  branding,
}: SentProduct & { branding: DeploymentBranding }) {
  // The links inside also need a router around this component. The variants are sorted here as
  // `variantsQuery` sorts its own, so their order doesn't change when that answer takes over.
  return (
    <QueryClientProvider client={queries}>
      <DeploymentConfigContext value={{ ...STANDARD_DEPLOYMENT, branding, isLoading: false }}>
        <div className="min-h-dvh bg-surface">
          {/* As high as the header, without what needs a script. */}
          <div className={HEADER_ROWS}>
            <div className="flex h-11 items-center">
              <ShopBrand />
            </div>
            <div className="h-11 rounded-full border border-line bg-canvas max-md:order-last max-md:w-full md:flex-1" />
          </div>
          <div className="h-11 border-line border-b" />
          <div className={PRODUCT_PAGE}>
            <div className={PRODUCT_BAR} />
            <ProductOverview product={product} variants={inSizeOrder(variants)} />
          </div>
        </div>
      </DeploymentConfigContext>
    </QueryClientProvider>
  )
}
