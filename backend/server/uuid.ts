const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/** Whether untrusted input can be passed to the database as an id. */
export const isUuid = (value: unknown): value is string => typeof value === 'string' && UUID.test(value)
