import type { Fields } from "../../widgets/json.ts";

const figure = (label: string, id: number, parameter = "this") => ({
  nodeType: "variable",
  id: `{{<:${label}:><:${id}:><:${parameter}:><:${parameter}:>}}`,
});
const number = (value: unknown) => ({ nodeType: "number", value });

/** These have the formats of several client versions. */
const SAMPLES: readonly Fields[] = [
  {
    dynamicFilterName: "Large or growing stores",
    keyDimension: { keyId: 1, keyDescription: "Store" },
    criteria: {
      nodeType: "or",
      operands: [
        { nodeType: "greaterThan", left: figure("Sales", 1), right: number(5000000) },
        { nodeType: "greaterThanOrEqual", left: figure("Sales", 1, "change"), right: number("8") },
      ],
    },
    periods: "allTotal",
  },
  {
    dynamicFilterName: "Stores behind plan",
    accumulateBy: { keyId: 1, value: "1", label: "Store" },
    criteria: {
      nodeType: "And",
      operands: [{ nodeType: "lessThan", left: figure("Sales", 1), right: figure("Plan", 2) }],
    },
    timePeriodCriteria: "allTotal",
  },
  {
    dynamicFilterName: 'Products: "net & gross"',
    keyDimension: { keyId: 2, keyDescription: "Product" },
    criteria: {
      nodeType: "And",
      operands: [
        {
          nodeType: "between",
          operand: figure('Sales "net & gross"', 1),
          min: number("250,000"),
          max: number("1,000,000"),
          includeBounds: true,
        },
      ],
    },
    timePeriodCriteria: "allTotal",
  },
];

/** Saved filters that select members by rules. All users share them. */
export class DynamicFilters {
  #all: readonly Fields[] = SAMPLES.map((sample, index) => ({
    ...sample,
    filterId: index + 1,
    categoryId: 1,
    cubeId: 1,
    parentFolderId: null,
  }));

  get all(): readonly Fields[] {
    return this.#all;
  }

  find(filterId: unknown): Fields | undefined {
    return this.#all.find((filter) => String(filter.filterId) === String(filterId));
  }

  /** Replaces the filter with the same id. A filter without an id is new. */
  save(filter: Fields): Fields {
    const saved = { ...filter, filterId: filter.filterId ?? this.#all.length + 1 };
    const others = this.#all.filter(({ filterId }) => filterId !== saved.filterId);
    this.#all = [...others, saved];
    return saved;
  }
}
