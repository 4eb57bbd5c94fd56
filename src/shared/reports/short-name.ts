/** A name cut to fit a chart's axis. */
export const shortName = (name: string) => (name.length > 18 ? `${name.slice(0, 17)}…` : name)
