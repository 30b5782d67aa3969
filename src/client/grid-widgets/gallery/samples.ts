import type { DataWidget } from "../../../../sample-server/widgets/definition.ts";

type Sample = Omit<DataWidget, "id">;

const PRODUCTS = ["department", "category", "product"] as const;

export const SAMPLES = {
  regular: {
    type: "comparative",
    title: "Stores",
    measures: ["sales", "margin", "marginRate", "returnRate"],
    by: ["store", "department"],
    isCompared: true,
    grid: { hasAllSummaries: true },
  },
  swapped: {
    type: "comparative",
    title: "Measures of each store",
    measures: ["sales", "units", "marginRate"],
    by: ["store"],
    isCompared: true,
    grid: { isSwapped: true, pinned: ["S-01", "S-02"] },
  },
  pinned: {
    type: "comparative",
    title: "Categories by month, three pinned",
    measures: ["sales", "units"],
    by: ["category", "product"],
    dates: "last12Months",
    unit: "month",
    grid: { pinned: ["G-02", "G-26", "G-29"] },
  },
  expandable: {
    type: "comparative",
    title: "Departments, categories, products",
    measures: ["sales", "cost", "margin", "marginRate"],
    by: PRODUCTS,
    isCompared: true,
  },
  large: {
    type: "comparative",
    title: "5,000 customers by month",
    measures: ["sales", "units", "marginRate", "returns", "price"],
    by: ["customer"],
    dates: "last12Months",
    unit: "month",
    grid: { pageSize: 5000 },
  },
} satisfies Readonly<Record<string, Sample>>;
