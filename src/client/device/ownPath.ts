/** A host may have several clients, each below a path of its own. What one keeps is its own, too. */
export function ownPath(): string {
  const { pathname } = new URL(".", location.href);
  return pathname === "/" ? "" : (findKnown(pathname) ?? pathname);
}

/** Many hosts take "/Apps/" and "/apps/" for the same. There, the client goes on with what it has kept. */
function findKnown(path: string): string | undefined {
  try {
    const paths = Object.keys(localStorage).map((name) => name.slice(0, path.length));
    if (paths.includes(path)) return path;
    return paths.find((known) => known.toLowerCase() === path.toLowerCase());
  } catch {
    return undefined;
  }
}
