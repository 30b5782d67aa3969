import type { DataWidget } from "../../widgets/definition.ts";
import type { DashboardContent } from "../DashboardContent.ts";
import { gridArea, placeOnGrids } from "../layouts.ts";

/** In percent of the plan. The scale is red below 95, yellow below 100, and green from there on. */
const PLAN_SCALE = [80, 95, 100, 110] as const;

/** Shows whether the chain reaches its plan, and how its sales are divided. */
export function makeTargetsDashboard(): DashboardContent {
  const planned = { type: "gauge", measures: ["planRate"], scale: PLAN_SCALE } as const;
  const widgets: DataWidget[] = [
    {
      ...planned,
      id: 1,
      title: "Plan Reached",
      properties: {
        ...placeOnGrids(gridArea(0, 0, 4, 4), gridArea(0, 0, 4, 4), gridArea(0, 0, 4, 6)),
        graphOrientation: "semicircle",
      },
    },
    {
      id: 2,
      type: "gauge",
      title: "Sales",
      measures: ["sales"],
      properties: {
        ...placeOnGrids(gridArea(0, 4, 2, 2), gridArea(4, 0, 2, 2), gridArea(4, 0, 2, 3)),
        chartSeriesType: "numeric",
      },
    },
    {
      id: 3,
      type: "gauge",
      title: "Visitors",
      measures: ["visitors"],
      properties: {
        ...placeOnGrids(gridArea(2, 4, 2, 2), gridArea(6, 0, 2, 2), gridArea(6, 0, 2, 3)),
        chartSeriesType: "numeric",
      },
    },
    {
      id: 4,
      type: "gauge",
      title: "Margin",
      measures: ["marginRate"],
      scale: [20, 33, 37, 50],
      properties: {
        ...placeOnGrids(gridArea(0, 6, 2, 3), gridArea(4, 2, 2, 2), gridArea(4, 3, 2, 3)),
        graphOrientation: "circle",
        isSolid: true,
      },
    },
    {
      ...planned,
      id: 5,
      title: "Last 30 Days",
      dates: "last30Days",
      properties: {
        ...placeOnGrids(gridArea(2, 6, 2, 3), gridArea(6, 2, 2, 2), gridArea(6, 3, 2, 3)),
        graphOrientation: "circle",
      },
    },
    ...["Benelux", "France", "Iberia"].map(
      (name, index): DataWidget => ({
        ...planned,
        id: 6 + index,
        title: `Plan in ${name}`,
        members: { region: [["R-2", "R-5", "R-6"][index] ?? ""] },
        properties: {
          ...placeOnGrids(
            gridArea(0, 9 + index * 2, 4, 2),
            gridArea(0, 4 + index * 2, 4, 2),
            gridArea(8, index * 2, 4, 2),
          ),
          chartSeriesType: "linear",
          graphOrientation: "horizontal",
        },
      }),
    ),
    {
      id: 9,
      type: "mix",
      title: "Sales by Department",
      measures: ["sales"],
      by: ["department", "category", "product"],
      properties: {
        ...placeOnGrids(gridArea(0, 15, 4, 5), gridArea(4, 4, 4, 6), gridArea(0, 6, 4, 6)),
        chartSeriesType: "doughnut",
        doughnutHoleSize: 50,
        enableChartDataLabels: true,
        enableChartNameLabels: true,
      },
    },
    {
      id: 10,
      type: "mix",
      title: "Who Buys",
      measures: ["sales"],
      by: ["segment", "customer"],
      properties: {
        ...placeOnGrids(gridArea(0, 20, 4, 5), gridArea(0, 10, 4, 5), gridArea(4, 6, 4, 6)),
        chartSeriesType: "funnel",
        enableChartDataLabels: true,
        enableChartNameLabels: true,
      },
    },
    {
      id: 11,
      type: "mix",
      title: "Margin by Region",
      measures: ["margin"],
      by: ["region", "store"],
      properties: {
        ...placeOnGrids(gridArea(0, 25, 4, 5), gridArea(4, 10, 4, 5), gridArea(8, 6, 4, 6)),
        enableChartDataLabels: true,
      },
    },
  ];
  return {
    layout: "dl",
    slots: [widgets.map(({ id }) => id)],
    filters: ["region", "store", "department"],
    widgets,
  };
}
