const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/** Whether something from outside may stand where the database wants an id. */
export const isUuid = (value: unknown): value is string => typeof value === 'string' && UUID.test(value)
