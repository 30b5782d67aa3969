interface Versions {
  /** On iPhones and iPads, this is the version of iOS. */
  readonly safari: number;
  /** Edge has the same version numbers. */
  readonly chrome: number;
  readonly firefox: number;
}

/**
 * The oldest browser versions that each product supports. The builds and the tests use them, and a test
 * compares the README with them.
 */
export const OLDEST_BROWSERS = {
  client: { safari: 16.4, chrome: 112, firefox: 121 },
  views: { safari: 17.4, chrome: 118, firefox: 146 },
} as const satisfies Record<string, Versions>;

export type Product = keyof typeof OLDEST_BROWSERS;

/** Returns the versions in the format of Vite's `build.target`. */
export function listBuildTargets(product: Product): string[] {
  const { safari, chrome, firefox } = OLDEST_BROWSERS[product];
  return [
    `safari${safari}`,
    `ios${safari}`,
    `chrome${chrome}`,
    `edge${chrome}`,
    `firefox${firefox}`,
  ];
}
