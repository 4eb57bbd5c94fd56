/*
 * Lets a store publish its product catalog as a JSON and XML feed, and guard that feed with a
 * token. The saved feed settings are the single source of what is shown: both mutations write one
 * field through saveFeedSettings and invalidate FEED_SETTINGS_KEY, so the switch, addresses and
 * token texts follow the reloaded settings. The feed addresses are put together here from the API
 * origin, the store's code and the token.
 */
import { useQuery } from '@tanstack/react-query'
import { settings } from '@/foundation/runtime/settings'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { CopyButton } from '@/shared/connect/copy-button'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { FormSkeleton } from '@/ui/form-skeleton'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { ZeroPricedProductsNotice } from '../zero-priced-products-notice'
import {
  agencyApiHostQuery,
  FEED_SETTINGS_KEY,
  feedSettingsQuery,
  saveFeedSettings,
} from './catalog-sync-service'

/**
 * A UUID has 36 characters, 4 of them hyphens, so a token is "f_" and 32 hex digits, 34 characters
 * in all. These characters need no escaping, which matters because the token goes into the query
 * string as it is.
 */
const newToken = () => `f_${crypto.randomUUID().replaceAll('-', '')}`

/**
 * Gives the origin for the feed addresses: the agency's own API host when the query returns one,
 * otherwise the platform's. While the host is still loading the platform origin is used, so the
 * addresses can change once the answer arrives.
 */
function useFeedApiOrigin(storeId: string): string {
  const { data: host } = useQuery(agencyApiHostQuery(storeId))
  return host ? `https://${host}` : settings.platformApiUrl
}

/**
 * With the feed off, the card shows just its title, description and switch. The addresses and the
 * token controls appear once the loaded settings say that it is public.
 */
export function PublishTab({ storeId }: { storeId: string }) {
  const feed = useQuery(feedSettingsQuery(storeId))
  const origin = useFeedApiOrigin(storeId)
  // Sends feed_public alone, so switching the feed on or off doesn't touch the token in the
  // request. The store id comes from useStoreMutation as the first argument; callers pass just the
  // new value.
  const publish = useStoreMutation({
    mutationFn: (id, feed_public: boolean) => saveFeedSettings(id, { feed_public }),
    invalidates: [FEED_SETTINGS_KEY],
    // The text is chosen by the value that was sent, the second argument, and not by the server's
    // answer.
    successToast: (_, isPublic) =>
      isPublic
        ? { title: 'Catalog feed published', description: 'Your catalog is now available at a public URL.' }
        : 'Catalog feed disabled',
    errorToast: { title: 'Error', description: 'Failed to update the feed.' },
  })
  // One mutation covers adding, rotating and removing: a string sets that token and null clears
  // it. Both buttons are disabled while it is pending, so two token changes can't overlap from
  // here.
  const setToken = useStoreMutation({
    mutationFn: (id, feed_token: string | null) => saveFeedSettings(id, { feed_token }),
    invalidates: [FEED_SETTINGS_KEY],
    successToast: (_, token) =>
      token
        ? { title: 'Token set', description: 'The feed now requires the token.' }
        : { title: 'Token removed', description: 'The feed URL is now open.' },
    errorToast: { title: 'Error', description: 'Failed to update the token.' },
  })

  return (
    <QueryState query={feed} loading={<FormSkeleton />}>
      {({ feed_public: isPublic, feed_token: token, store_code: code }) => (
        <Card
          title="Publish my catalog"
          description="Expose this store's products at a public URL (JSON & XML) so other systems — another store's Catalog Sync, a partner, or a script — can pull your catalog with no key. Only storefront-safe fields are shared (never cost or margins)."
          actions={
            <ToggleSwitch
              aria-label="Publish my catalog"
              checked={!!isPublic}
              busy={publish.isPending}
              onCheckedChange={(isOn) => publish.mutate(isOn)}
            />
          }
        >
          {isPublic ? (
            <div className="flex flex-col gap-3 text-sm">
              <ZeroPricedProductsNotice storeId={storeId} context="your public catalog feed" />
              {['json', 'xml'].map((format) => {
                // The store's code is preferred in the path, and the id takes its place when the
                // code is empty or absent. With code "tea" and token "f_12" the JSON path is
                // /v1/feeds/tea/products.json?token=f_12; without a token the query string is left
                // out.
                const address = `${origin}/v1/feeds/${code || storeId}/products.${format}${token ? `?token=${token}` : ''}`
                return (
                  <div key={format} className="flex items-center gap-3">
                    <span className="w-10 shrink-0 font-medium uppercase">{format}</span>
                    <code
                      title={address}
                      className="min-w-0 flex-1 truncate rounded-md bg-canvas px-2 py-1.5 text-xs"
                    >
                      {address}
                    </code>
                    <span title="Copy URL">
                      <CopyButton text={address} />
                    </span>
                  </div>
                )
              })}
              <p className="text-ink-soft">
                It has today’s online prices, lowered ones too, and no counts. A store that imports it sells
                at these prices and has one piece of whatever is in stock here. If the other shop is yours,
                too, first let “Me” decide on price and stock under Field Ownership there.
              </p>
              <div className="flex flex-wrap items-center gap-2">
                <p className="mr-auto text-ink-soft">
                  {token
                    ? 'A private token is required to read the feed.'
                    : 'The feed is open to anyone with the URL.'}
                </p>
                <Button size="sm" disabled={setToken.isPending} onClick={() => setToken.mutate(newToken())}>
                  {token ? 'Rotate token' : 'Add private token'}
                </Button>
                {token && (
                  <Button size="sm" disabled={setToken.isPending} onClick={() => setToken.mutate(null)}>
                    Remove token
                  </Button>
                )}
              </div>
            </div>
          ) : undefined}
        </Card>
      )}
    </QueryState>
  )
}
