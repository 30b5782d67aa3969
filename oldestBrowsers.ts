interface Versions {
  /** On iPhones and iPads it is the system's. */
  readonly safari: number;
  /** Edge has the same. */
  readonly chrome: number;
  readonly firefox: number;
}

/**
 * Each product runs in these and later ones. The builds, what the tests look for and the old browsers that
 * they drive follow from here, and the tests hold the README to it.
 */
export const OLDEST_BROWSERS = {
  client: { safari: 16.4, chrome: 112, firefox: 121 },
  views: { safari: 17.4, chrome: 118, firefox: 146 },
} as const satisfies Record<string, Versions>;

export type Product = keyof typeof OLDEST_BROWSERS;

/** As the build wants to hear it. */
export function listTargets(product: Product): string[] {
  const { safari, chrome, firefox } = OLDEST_BROWSERS[product];
  return [
    `safari${safari}`,
    `ios${safari}`,
    `chrome${chrome}`,
    `edge${chrome}`,
    `firefox${firefox}`,
  ];
}
