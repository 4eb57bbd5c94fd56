/** Followed by the app's id, the value of `?section=` for an app with a tab of its own. */
export const AGENCY_APP_SECTION = 'agency-app:'
