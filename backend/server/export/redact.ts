const REDACTED = 'REDACTED'

/** Names that mean a credential in a URL's query, though not in a column. */
const SECRET_PARAMETER = /(^|[-_])(key|sig|signature|auth|pass|pwd)$/i

const URL_USER_INFO = /(?<=:\/\/)[^\s/?#"]+@/g
const URL_PARAMETER = /(?<=[?&])([\w.-]{1,80})=[^\s&#"]+/g
/** The closing quote is optional: the audit log cuts long values short. */
const JSON_MEMBER = /"([\w. -]{1,80})"\s*:\s*"(?:[^"\\]|\\.)*"?/g

/** Removes credentials from cells whose column name doesn't give them away. */
export function createRedactor(secretNames: string) {
  const secretName = new RegExp(secretNames, 'i')
  const isSecret = (name: string) => secretName.test(name.replace(/(?<=[a-z])(?=[A-Z])|[-. ]/g, '_'))

  /** Logins and tokens in URLs, and secret members of JSON that is stored as text. */
  const text = (cell: string): string => {
    const withoutMembers = cell.replace(JSON_MEMBER, (member, name) =>
      isSecret(name) ? `"${name}":"${REDACTED}"` : member,
    )
    if (!cell.includes('://')) return withoutMembers
    return withoutMembers
      .replace(URL_USER_INFO, `${REDACTED}@`)
      .replace(URL_PARAMETER, (parameter, name) =>
        isSecret(name) || SECRET_PARAMETER.test(name) ? `${name}=${REDACTED}` : parameter,
      )
  }

  const json = (cell: string): string =>
    JSON.stringify(JSON.parse(cell), (name, value) => {
      if (isSecret(name)) return undefined
      return typeof value === 'string' ? text(value) : value
    })

  return { text, json }
}
