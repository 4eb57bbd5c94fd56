/** The path to a back-office page from outside: it opens the store first, for people who work in several. */
export const pageInStore = (storeId: string, page: string) =>
  `/dashboard-redirect?${new URLSearchParams({ store: storeId, redirect: page })}`
