import { OwnKeyDialog } from '@/shared/providers/own-key-dialog'
import { callConnector } from '../../call-connector'
import { INTEGRATION_SETTINGS_KEY } from '../../use-integration-settings'

const FUNCTION = 'encrypt-anthropic-credential'

const saveAnthropicKey = (storeId: string, api_key: string) =>
  callConnector(storeId, FUNCTION, { store_id: storeId, api_key }, { fallback: 'Could not save key' })

const disconnectAnthropicKey = (storeId: string) =>
  callConnector(
    storeId,
    FUNCTION,
    { store_id: storeId, disconnect: true },
    { fallback: 'Could not disconnect' },
  )

export function OwnAnthropicKeyDialog(props: { isConnected: boolean; onClose: () => void }) {
  return (
    <OwnKeyDialog
      {...props}
      provider="Anthropic"
      placeholder="sk-ant-…"
      usedBy="The AI Builder"
      saveKey={saveAnthropicKey}
      disconnectKey={disconnectAnthropicKey}
      statusKey={INTEGRATION_SETTINGS_KEY}
    />
  )
}
