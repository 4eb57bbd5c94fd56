import type { Settings } from '../settings.ts'

/** The public site's address: from the settings, never from the request's Host header, which the sender chooses. */
export const siteOrigin = ({ client, publicUrl }: Settings) =>
  client.siteOrigin ?? publicUrl.replace('//localhost', '//www.localhost')
