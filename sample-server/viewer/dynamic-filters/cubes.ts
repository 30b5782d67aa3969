import type { DimensionId } from "../../company/dimensions.ts";
import { MEASURES, type MeasureId } from "../../company/measures.ts";

type KeyId = Extract<DimensionId, "store" | "product" | "customer">;

interface Cube {
  readonly id: number;
  readonly name: string;
  readonly keys: readonly KeyId[];
  /** The measures, by the heading of their group. Each has the keys for which it has figures. */
  readonly groups: Readonly<Record<string, Readonly<Partial<Record<MeasureId, readonly KeyId[]>>>>>;
}

const ALL = ["store", "product", "customer"] as const;

/** The measures and keys that rules can use. */
export const CUBES: readonly Cube[] = [
  {
    id: 1,
    name: "Retail Sales",
    keys: ALL,
    groups: {
      Sales: { sales: ALL, units: ALL, price: ALL, returns: ALL, returnRate: ALL },
      Result: { margin: ALL, marginRate: ALL, cost: ["store", "product"] },
      Plan: { plan: ["store"], planGap: ["store"], planRate: ["store"] },
    },
  },
  {
    id: 2,
    name: "Visits and Stock",
    keys: ["product", "store"],
    groups: { Visits: { visitors: ["store"] }, Goods: { stock: ["store", "product"] } },
  },
];

const KEY_IDS: Readonly<Record<KeyId, number>> = { store: 1, product: 2, customer: 3 };

export function describeMeasures({ groups }: Cube): unknown {
  return Object.entries(groups).map(([label, measures]) => ({
    label,
    options: Object.entries(measures).map(([id, keys]) => ({
      value: String(MEASURES[id as MeasureId].id),
      label: MEASURES[id as MeasureId].name,
      availableIn: keys.map((key) => KEY_IDS[key]),
    })),
  }));
}
