/*
 * Selects the store, has the backend add the missing templates and turns the outcome into a result
 * object.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { unwrap } from '@/foundation/backend/unwrap'

export interface ProvisionedTemplates {
  templatesCreated: number
  success: boolean
  error?: string
}

/** Gives every category without one its starter specification template. Never throws. */
export async function provisionSpecTemplates(storeId: string): Promise<ProvisionedTemplates> {
  try {
    // This stands inside the try so that a failure to select the store is also reported in the
    // result and not thrown.
    await setStoreContext(storeId)
    const data = unwrap(await backendClient.rpc('provision_spec_templates', { p_store_id: storeId }))
    return { templatesCreated: data, success: true }
  } catch (error) {
    console.error('Error in spec template provisioning:', error)
    const message = getErrorMessage(error, 'Unknown error occurred')
    // The count is 0 on failure, so read success before relying on it.
    return { templatesCreated: 0, success: false, error: message }
  }
}
