/** How API keys begin where no agency has a prefix of its own. */
export const DEFAULT_KEY_PREFIX = 'brellix'
