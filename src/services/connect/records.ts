import type { Row } from '@/foundation/backend/records'

export type ConnectApplication = Row<'mv_connect_applications'>

export const CLIENT_COLUMNS =
  'client_id, name, description, logo_url, website, country, redirect_uris, allowed_scopes, webhook_url, is_active, status, applicant_user_id, created_at'

export type ConnectClient = Omit<
  Row<'mv_connect_clients'>,
  'agency_id' | 'client_secret_hash' | 'webhook_events'
>

/** A text area's lines as a list: trimmed, without the blank ones. */
export const linesOf = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
