/*
 * Shows an agency one of two cards about the Quarro storefront builder, chosen by whether the
 * agency has a Quarro id. Without one the card offers the product and links to its site and to
 * support. With one it reports the builder as active and sends the member to the brand page, with
 * a warning while no builder URL is set.
 */
import { ExternalLink } from 'lucide-react'
import { Link } from 'react-router'
import { type Agency, agencyDisplayName } from '@/foundation/auth/user-agencies'
import { settings } from '@/foundation/runtime/settings'
import { StatusBadge } from '@/ui/badge'
import { buttonStyles } from '@/ui/button'
import { Card } from '@/ui/card'
import { Notice } from '@/ui/notice'

/**
 * An unset or empty setting falls back to the /quarro path on the site's own origin.
 */
const QUARRO_SITE_URL = settings.quarroSiteUrl || `${settings.siteOrigin}/quarro`

export function StorefrontBuilderCard({ agency }: { agency: Agency }) {
  const name = agencyDisplayName(agency)
  if (!agency.quarro_agency_id)
    return (
      <Card
        title="Add a storefront builder to your offering"
        description={`Quarro turns a plain-language description into a production storefront. White-labelled, it carries ${name}'s name rather than ours, so your merchants get a complete commerce experience — build, launch and run — without leaving your product.`}
      >
        <div className="flex flex-wrap gap-2">
          <a href={QUARRO_SITE_URL} target="_blank" rel="noopener noreferrer" className={buttonStyles()}>
            <ExternalLink aria-hidden="true" />
            Explore white-labelling Quarro
          </a>
          <Link to="/agency/support" className={buttonStyles({ variant: 'ghost' })}>
            Talk to us
          </Link>
        </div>
      </Card>
    )
  // A URL of only spaces counts as none, as does a missing brand, so both bring up the warning and
  // the "Set your builder URL" label.
  const hasOwnBuilder = Boolean(agency.brand?.storefront_builder_url?.trim())
  return (
    <Card
      title="Quarro is on your account"
      description="Your merchants can describe a store in plain language and get a production storefront back."
      actions={<StatusBadge tone="success">Active</StatusBadge>}
    >
      {!hasOwnBuilder && (
        <Notice tone="warning" className="mb-4">
          {`Your merchants are still being sent to the default builder. Set your own builder URL in Brand so it opens under ${name}.`}
        </Notice>
      )}
      <Link to="/agency/brand" className={buttonStyles()}>
        {hasOwnBuilder ? 'Manage builder branding' : 'Set your builder URL'}
      </Link>
    </Card>
  )
}
