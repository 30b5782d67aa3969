/**
 * Returns the path of this client. A host may have several clients at different paths, so the names of
 * everything that a client stores start with its path.
 */
export function clientBasePath(): string {
  const { pathname } = new URL(".", location.href);
  return pathname === "/" ? "" : (findKnownSpelling(pathname) ?? pathname);
}

/**
 * Many hosts treat "/Apps/" and "/apps/" as the same path. Returns the spelling under which this client has
 * already stored values.
 */
function findKnownSpelling(path: string): string | undefined {
  try {
    const paths = Object.keys(localStorage).map((name) => name.slice(0, path.length));
    if (paths.includes(path)) return path;
    return paths.find((known) => known.toLowerCase() === path.toLowerCase());
  } catch {
    return undefined;
  }
}
