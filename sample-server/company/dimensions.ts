import { ASSORTMENT, makeCustomerName, SEGMENTS, STORES } from "./assortment.ts";

export interface Member {
  readonly hostCode: string;
  readonly name: string;
}

/**
 * Something by which figures can be grouped: a key (store, product, customer), or a property of it, such as
 * the region of a store.
 */
export interface Dimension {
  readonly key: "store" | "product" | "customer";
  readonly keyId: number;
  /** Missing if the members are those of the key itself, such as the stores. */
  readonly dimId?: number;
  readonly name: string;
  readonly members: readonly Member[];
  /**
   * For each member of the key, the index of the member here to which it belongs. In the dimension of the
   * regions, these are the regions of all stores.
   */
  readonly memberOf: Uint16Array;
  /**
   * Each member of the key is split into this number of members, with equal shares. For example, a customer
   * has several cards.
   */
  readonly partsPerMember?: number;
  /** If set, only the members of this collection count. */
  readonly collection?: {
    readonly id: string;
    readonly name: string;
    readonly hostCodes: readonly string[];
    readonly isExcluded: boolean;
  };
}

export type DimensionId = keyof ReturnType<typeof makeDimensions>;

/**
 * Customers are numbered store by store. The first one of each store represents everyone who pays without a
 * card.
 */
export const CUSTOMERS_PER_STORE = 200;

/**
 * Each customer has this number of cards. The customer who represents sales without a card has tills instead.
 */
const CARDS_PER_CUSTOMER = 10;

/**
 * Members are sorted by the coarser dimensions. For example, all stores of a region are next to each other.
 */
export function makeDimensions() {
  const regions = readLines(STORES.trim().split("\n"));
  const stores = regions.flatMap(({ items }) => items);

  const departments: string[] = [];
  const categories: { name: string; items: string[]; department: number }[] = [];
  for (const line of ASSORTMENT.trim().split("\n")) {
    const isCategory = line.startsWith(" ");
    if (!isCategory) departments.push(line);
    const department = departments.length - 1;
    if (isCategory) categories.push(...readLines([line]).map((read) => ({ ...read, department })));
  }
  const products = categories.flatMap(({ items }) => items);
  const categoryOf = categories.flatMap(({ items }, category) => items.map(() => category));

  const customers = stores.flatMap((store, position) =>
    Array.from({ length: CUSTOMERS_PER_STORE }, (_, customer) =>
      customer === 0
        ? `Counter sales ${store}`
        : makeCustomerName(position * CUSTOMERS_PER_STORE + customer),
    ),
  );

  let cards: readonly Member[] | undefined;
  const store = { key: "store", keyId: 1 } as const;
  const product = { key: "product", keyId: 2 } as const;
  const customer = { key: "customer", keyId: 3 } as const;
  return {
    region: {
      ...makeDimension(store, "Region", "R", listNames(regions)),
      dimId: 1,
      memberOf: Uint16Array.from(regions.flatMap(({ items }, region) => items.map(() => region))),
    },
    store: makeDimension(store, "Store", "S", stores),
    department: {
      ...makeDimension(product, "Department", "D", departments),
      dimId: 1,
      memberOf: Uint16Array.from(categoryOf, (category) => categories[category]?.department ?? 0),
    },
    category: {
      ...makeDimension(product, "Category", "G", listNames(categories)),
      dimId: 2,
      memberOf: Uint16Array.from(categoryOf),
    },
    product: makeDimension(product, "Product", "P", products),
    segment: {
      ...makeDimension(customer, "Segment", "M", SEGMENTS),
      dimId: 1,
      memberOf: Uint16Array.from(customers, (_, position) =>
        position % CUSTOMERS_PER_STORE === 0 ? 0 : 1 + ((position * 13) % (SEGMENTS.length - 1)),
      ),
    },
    customer: makeDimension(customer, "Customer", "C", customers),
    card: {
      ...customer,
      dimId: 2,
      name: "Card",
      // Created only when needed, because there are 50,000 cards.
      get members() {
        cards ??= makeDimension(customer, "Card", "K", nameCards(customers)).members;
        return cards;
      },
      memberOf: new Uint16Array(),
      partsPerMember: CARDS_PER_CUSTOMER,
    },
  } satisfies Record<string, Dimension>;
}

function nameCards(customers: readonly string[]): string[] {
  const numbers = Array.from({ length: CARDS_PER_CUSTOMER }, (_, index) => index + 1);
  return customers.flatMap((customer, position) => {
    const kind = position % CUSTOMERS_PER_STORE === 0 ? "till" : "card";
    return numbers.map((number) => `${customer}, ${kind} ${number}`);
  });
}

/** Counts the members without creating the cards. */
export function countMembers(
  dimensions: ReturnType<typeof makeDimensions>,
  dimension: Dimension,
): number {
  const { key, partsPerMember } = dimension;
  return partsPerMember
    ? dimensions[key].members.length * partsPerMember
    : dimension.members.length;
}

/** Some host codes contain characters that clients must encode. */
const UNUSUAL_CODES: Readonly<Record<string, string>> = {
  "Knives & Boards": "K%2FB",
  "Coffee & Tea": "珈琲・茶",
  "Sweets & Gifts": "🍬",
  "Kettle Barbecue": "100%",
};

function makeDimension(
  key: Pick<Dimension, "key" | "keyId">,
  name: string,
  letter: string,
  memberNames: readonly string[],
) {
  const digits = String(memberNames.length).length;
  const members = memberNames.map((member, position) => ({
    // Without the hyphen, clients could mistake the code for base64.
    hostCode: `${letter}-${UNUSUAL_CODES[member] ?? String(position + 1).padStart(digits, "0")}`,
    name: member,
  }));
  return { ...key, name, members, memberOf: Uint16Array.from(members, (_, position) => position) };
}

function readLines(lines: readonly string[]): { name: string; items: string[] }[] {
  return lines.map((line) => {
    const [name = "", items = ""] = line.trim().split(": ");
    return { name, items: items.split(", ") };
  });
}

function listNames(items: readonly { name: string }[]): string[] {
  return items.map(({ name }) => name);
}
