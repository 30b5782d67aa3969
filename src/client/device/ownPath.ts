/** A host may have several clients, each below a path of its own. What one keeps is its own, too. */
export function ownPath(): string {
  const { pathname } = new URL(".", location.href);
  return pathname === "/" ? "" : pathname;
}
