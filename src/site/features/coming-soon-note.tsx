/**
 * Renders one fixed, muted line of text and takes no props.
 */
export function ComingSoonNote() {
  return <span className="show-muted">Live carrier rates & auto sales tax — soon.</span>
}
