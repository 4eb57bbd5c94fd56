/** The zone of a store that has none. Apart from the list of all, which only forms need. */
export const DEFAULT_STORE_TIME_ZONE = 'America/New_York'
