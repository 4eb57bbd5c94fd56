/*
 * Shows a card for each provider interface, where the merchant chooses between the platform's
 * default and an extension that provides it. Each card is worked out from the two lists in the
 * props: `selections` says which extension is chosen, and `extensions` gives its name and whether
 * it is enabled. A choice is saved as soon as it is made, and the invalidated queries then bring
 * the new lists.
 */
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { PROVIDER_INTERFACES } from '@/services/integrations/extension-catalogue'
import {
  EXTENSION_KEYS,
  type ExtensionList,
  selectProvider,
} from '@/services/integrations/extensions-service'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import { Spinner } from '@/ui/spinner'

export function ProvidersTab({ extensions, selections }: ExtensionList) {
  const platform = usePlatformDisplayName()
  // One mutation serves all the cards, so its pending input is what tells which card is being
  // saved.
  const select = useStoreMutation({
    mutationFn: selectProvider,
    invalidates: EXTENSION_KEYS,
    successToast: 'Provider updated',
    errorToast: 'Could not update provider',
  })
  return (
    <>
      <p className="text-ink-soft text-sm">
        For each part of your store, use {platform}'s built-in provider or one of your own custom providers.
        Only extensions you've marked as a provider appear here.
      </p>
      <div className="grid gap-4 lg:grid-cols-2">
        {PROVIDER_INTERFACES.map(({ iface, label, description }) => {
          // Undefined when nothing is chosen, which the card shows as the default. The chosen
          // extension stays among the options whatever its type, or the select would hold a value
          // with no option to match. So a hosted agency app is listed only where it is already
          // chosen, while a remote one is listed wherever its `provides` fits.
          const chosenId = selections.find((selection) => selection.interface === iface)?.extension_id
          // An agency's hosted app has no code: as a payment provider it would refuse every charge.
          const offeredExtensions = extensions.filter(
            ({ id, provides, execution, agency_extension_id: appId }) =>
              provides === iface && (id === chosenId || !appId || execution === 'remote'),
          )
          // True only if the chosen extension is in the list and disabled. Without a choice no id
          // matches, so the result is false.
          const isOff = extensions.some(({ id, enabled }) => id === chosenId && !enabled)
          // Compares interfaces so that saving one card does not lock the others.
          const isBusy = select.pendingInput?.interface === iface
          const noun = label.toLowerCase()
          // The badge tests `isOff` first, because a switched-off choice still has an id and would
          // otherwise read as custom. The select uses an empty string for the default, which is
          // sent as null. Switch on sends the id that is already chosen, through the same mutation
          // as the select. `isOff` already implies a choice; testing `chosenId` as well narrows
          // its type to a string for that call.
          return (
            <Card
              key={iface}
              title={label}
              description={description}
              actions={
                <Badge tone={isOff ? 'warning' : chosenId ? 'brand' : 'neutral'}>
                  {isOff ? 'Switched off' : chosenId ? 'Custom' : 'Default'}
                </Badge>
              }
            >
              <div className="flex items-center gap-2">
                <Select
                  aria-label={`${label} provider`}
                  options={[
                    { value: '', label: `${platform} (default)` },
                    ...offeredExtensions.map(({ id, name }) => ({ value: id, label: name })),
                  ]}
                  value={chosenId ?? ''}
                  disabled={isBusy}
                  savesAtOnce
                  onValueChange={(id) => select.mutate({ interface: iface, extension_id: id || null })}
                />
                {isBusy && <Spinner />}
              </div>
              {isOff && chosenId && (
                <div className="mt-2 flex flex-wrap items-center gap-2 text-sm">
                  <span className="text-warning-ink">It is switched off, so the default is used.</span>
                  <Button
                    size="sm"
                    disabled={isBusy}
                    onClick={() => select.mutate({ interface: iface, extension_id: chosenId })}
                  >
                    Switch on
                  </Button>
                </div>
              )}
              {offeredExtensions.length === 0 && (
                <p className="mt-2 text-ink-faint text-xs">
                  No custom {noun} providers yet. Create an automation and mark it as a {noun} provider to use
                  one here.
                </p>
              )}
            </Card>
          )
        })}
      </div>
      <Notice>
        Advertising is a provider that {platform} manages. It is connected and run in its own section under
        Integrations rather than built here, and your own automations can still act on it.
      </Notice>
    </>
  )
}
