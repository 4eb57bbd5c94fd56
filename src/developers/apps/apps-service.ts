/*
 * Reads and changes a developer's own Connect applications and the clients issued to them. One
 * query loads both lists under a shared key, and adds to each client the secret still waiting to
 * be acknowledged. Applications can be changed while pending, and the update enforces that itself.
 * Logos are checked in the browser before their upload starts.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import { isUniqueViolation, unwrap } from '@/foundation/backend/unwrap'
import { IMAGE_TYPES } from '@/foundation/files/image-types'
import { CLIENT_COLUMNS, type ConnectClient } from '@/services/connect/records'
import { uploadViaPresignedUrl } from '@/services/media/uploads'
import type { ApplicationFields } from './application-form'

/**
 * The secret is null when there is none waiting or when it couldn't be read.
 */
export type OwnClient = ConnectClient & { pending_secret: string | null }

/**
 * A prefix without the user id: invalidating it matches the apps query of whichever user is signed
 * in.
 */
export const APPS_KEY = ['developer-apps']

/**
 * 5 × 1024 × 1024 = 5,242,880 bytes; a file of exactly that size is accepted.
 */
const LOGO_BYTES = 5 * 1024 * 1024

async function listMyConnectApplications(userId: string) {
  return unwrap(
    await backendClient
      .from('mv_connect_applications')
      .select('*')
      .eq('applicant_user_id', userId)
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
}

async function listMyConnectClients(userId: string): Promise<OwnClient[]> {
  const clients = unwrap(
    await backendClient
      .from('mv_connect_clients')
      .select(CLIENT_COLUMNS)
      .eq('applicant_user_id', userId)
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
  // Makes one call per client, all at once, so 4 clients mean 4 calls besides the list itself.
  // Promise.all keeps the clients in the order of the list.
  return Promise.all(
    clients.map(async (client) => {
      // A secret that can't be read now stays pending, and doesn't fail the list.
      const { data } = await backendClient.rpc('get_my_connect_pending_secret', {
        p_client_id: client.client_id,
      })
      // Uses || so that an empty string also counts as no secret.
      return { ...client, pending_secret: data || null }
    }),
  )
}

export const myAppsQuery = (userId: string) =>
  queryOptions({
    queryKey: [...APPS_KEY, userId],
    // The lists load side by side, and an error thrown by either one fails the whole query.
    queryFn: async () => {
      const [applications, clients] = await Promise.all([
        listMyConnectApplications(userId),
        listMyConnectClients(userId),
      ])
      return { applications, clients }
    },
  })

/** Sent again with the same `id`, it changes the application that the first call made. */
export async function submitConnectApplication(
  application: ApplicationFields & { id: string; applicant_user_id: string; applicant_email: string },
) {
  // Inserts without looking first: the unique constraint tells a repeated submission from a new
  // one, which leaves no gap between a check and the write.
  const filed = await backendClient.from('mv_connect_applications').insert(application).select().single()
  if (!filed.error || !isUniqueViolation(filed.error)) return unwrap(filed)
  // The id selects the row and the applicant's identity stays as first filed, so none of them goes
  // into the patch.
  const { id, applicant_user_id: _applicant, applicant_email: _email, ...fields } = application
  return updateMyConnectApplication(id, fields)
}

export async function updateMyConnectApplication(applicationId: string, patch: Partial<ApplicationFields>) {
  // The status condition is part of the update, so an application reviewed a moment earlier
  // matches no row and stays untouched. maybeSingle then gives null instead of an error.
  const updatedApps = unwrap(
    await backendClient
      .from('mv_connect_applications')
      .update(patch)
      .eq('id', applicationId)
      .eq('status', 'pending')
      .select()
      .maybeSingle(),
  )
  if (!updatedApps) throw new Error('This application has already been reviewed.')
  return updatedApps
}

export async function acknowledgeConnectClientSecret(clientId: string): Promise<void> {
  unwrap(await backendClient.rpc('dev_client_ack_secret', { p_client_id: clientId }))
}

/**
 * Type and size are tested before the upload, so a refused file sends nothing.
 */
export async function uploadDeveloperAppLogo(ownerId: string, file: File): Promise<string> {
  if (!IMAGE_TYPES.includes(file.type)) throw new Error('Invalid file type. JPEG, PNG, GIF or WebP only.')
  if (file.size > LOGO_BYTES) throw new Error('File must be under 5 MB.')
  return (await uploadViaPresignedUrl(file, { scope: 'dev-apps', ownerId })).publicUrl
}
