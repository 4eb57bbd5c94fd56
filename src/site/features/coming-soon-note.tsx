export function ComingSoonNote() {
  return <span className="sc-muted">Live carrier rates & auto sales tax — soon.</span>
}
