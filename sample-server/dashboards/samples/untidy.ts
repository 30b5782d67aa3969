import type { DashboardContent } from "../DashboardContent.ts";

/** Widgets with the flaws of old servers: markup in texts, missing fields, and null in place of lists. */
export function makeUntidyDashboard(): DashboardContent {
  const common = { type: "comparative", measures: ["sales"] } as const;
  return {
    layout: "l3x2b",
    slots: [[1], [2], [3], [4], [5], [6]],
    filters: ["category", "customer"],
    hasUntidyFilters: true,
    widgets: [
      {
        ...common,
        id: 1,
        title: "Names with <b>Markup</b> & <img src=x onerror=alert(1)>",
        by: ["category", "product"],
        members: { category: ["G-27", "G-K%2FB", "G-珈琲・茶", "G-🍬"] },
        replacedFields: {
          tooltipData: {
            title: "Names with <b>Markup</b>",
            groupBy: { displayText: "Category <i>new</i>" },
            sortInfo: "Sales &gt; Plan",
            filters: [
              {
                keyDim: { keyId: 2, keyDescription: "Product", dimensionDescription: null },
                filters: [
                  { dynamicFilter: "<b>Sales</b> &gt; €1M <script>alert(2)</script>" },
                  { collectionName: "Best & <i>Dearest</i>", members: null, exclude: true },
                  { members: [{ hostCode: "P-<1>" }, { name: null, hostCode: "🍬" }] },
                ],
              },
            ],
            conversionTables: ["Euro <u>2026</u>"],
          },
        },
      },
      {
        ...common,
        id: 2,
        title: "Says Nothing of Itself",
        by: ["region", "store"],
        replacedFields: { tooltipData: undefined, tooltip: undefined, canToggleWidget: undefined },
      },
      {
        ...common,
        id: 3,
        title: "Null for Lists",
        by: ["region", "store"],
        replacedFields: {
          filters: null,
          breadcrumbFilters: null,
          selectedBys: null,
          linkedSourceWidgets: null,
          dashboardLinks: null,
          viewerPath: { viewerPathItems: null },
          tooltipData: {
            title: null,
            groupBys: null,
            filters: null,
            conversionTables: null,
            dateRanges: null,
          },
        },
      },
      {
        ...common,
        id: 4,
        title: "No Context",
        by: ["region", "store"],
        replacedFields: {
          context: undefined,
          memberList: undefined,
          viewerPath: undefined,
          gridProperties: undefined,
          chartProperties: undefined,
        },
      },
      {
        ...common,
        id: 5,
        title:
          "Long Values: All That Was Sold in the Spring and Summer Sales to Customers Who Had Asked to Be Told of Them",
        measures: ["sales", "plan", "planRate", "units", "cost", "margin", "marginRate", "returns"],
        by: ["customer", "department"],
        members: {
          customer: Array.from(
            { length: 150 },
            (_, index) => `C-${String(index + 2).padStart(4, "0")}`,
          ),
        },
        isCompared: true,
        mode: "grid",
      },
      { ...common, id: 6, type: "gauge", title: "", scale: [0, 1e8, 2e8, 3e8] },
    ],
  };
}
