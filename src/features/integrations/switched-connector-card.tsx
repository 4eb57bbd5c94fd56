/*
 * Ties the switch of a provider card to an on/off column of the store's integration settings. Its
 * position combines the stored `isEnabled` with a local flag that holds the card open until a
 * first save. Switching off clears the flag, writes false to the column and invalidates the
 * settings, so that `isEnabled` follows.
 */
import type { LucideIcon } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { ProviderCard } from '@/shared/providers/provider-card'
import { INTEGRATION_SETTINGS_KEY } from './use-integration-settings'

interface SwitchedConnectorCardProps {
  title: string
  description: string
  icon: LucideIcon
  column: 'avalara_enabled' | 'shippo_enabled'
  isEnabled: boolean
  isConfigured: boolean
  disabledMessage: string
  children: ReactNode
}

async function disableConnector(storeId: string, column: SwitchedConnectorCardProps['column']) {
  await setStoreContext(storeId)
  // Names a single column, for example `{ shippo_enabled: false }`.
  const change = { p_table: 'integration_settings', p_store_id: storeId, p_settings: { [column]: false } }
  unwrap(await backendClient.rpc('upsert_store_settings', change))
}

/** Switching on only opens the form, whose save enables the connector; switching off takes effect at once. */
export function SwitchedConnectorCard({
  column,
  isEnabled,
  isConfigured,
  disabledMessage,
  ...card
}: SwitchedConnectorCardProps) {
  const [isOpened, setIsOpened] = useState(false)
  const disable = useStoreMutation({
    mutationFn: disableConnector,
    invalidates: [INTEGRATION_SETTINGS_KEY],
    successToast: disabledMessage,
    errorToast: 'Could not turn it off',
  })
  const toggle = (isOn: boolean) => {
    setIsOpened(isOn)
    if (!isOn) disable.mutate(column)
  }
  // While the write is pending the switch already shows off; if it fails, `isEnabled` is still
  // true and turns it on again. The warning disappears once a save has made `isEnabled` true,
  // though `isOpened` stays set.
  return (
    <ProviderCard
      {...card}
      enabled={isOpened || (isEnabled && !disable.isPending)}
      onToggle={toggle}
      warning={isOpened && !isEnabled ? (isConfigured ? 'Not saved' : 'Needs keys') : undefined}
      badge={isConfigured ? 'Connected' : undefined}
    />
  )
}
