import { useListingStatus } from './use-listing-status'

/** The products that the marketplace doesn't sell, with the reasons; none elsewhere. */
export const useRejectedProducts = () => useListingStatus()?.rejected_items ?? []
