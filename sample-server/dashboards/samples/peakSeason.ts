import type { DataWidget, TabWidget, WidgetDefinition } from "../../widgets/definition.ts";
import type { DashboardContent } from "../DashboardContent.ts";
import { gridArea, placeOnGrids } from "../layouts.ts";

/** Creates a widget with a single figure. Phones show two of them in a row, tablets and desktops four. */
function makeFigure(index: number, widget: Omit<DataWidget, "id" | "type">): DataWidget {
  const phone = gridArea((index % 2) * 2, Math.floor(index / 2) * 2, 2, 2);
  const gridAreas = placeOnGrids(phone, gridArea(index * 2, 0, 2, 2), gridArea(index * 3, 0, 3, 3));
  const properties = { ...gridAreas, ...widget.properties };
  return { ...widget, id: index + 1, type: "gauge", properties };
}

/**
 * A dashboard for the weeks before Christmas. Phones, tablets and desktops arrange its widgets differently.
 */
export function makePeakSeasonDashboard(): DashboardContent {
  const widgets: WidgetDefinition[] = [
    makeFigure(0, {
      title: "Sales",
      measures: ["sales"],
      dates: "last30Days",
      properties: { chartSeriesType: "numeric" },
    }),
    makeFigure(1, {
      title: "Plan Reached",
      measures: ["planRate"],
      dates: "last30Days",
      scale: [80, 95, 100, 110],
      properties: { chartSeriesType: "linear", graphOrientation: "horizontal" },
    }),
    makeFigure(2, {
      title: "Visitors",
      measures: ["visitors"],
      dates: "last30Days",
      properties: { chartSeriesType: "numeric" },
    }),
    makeFigure(3, {
      title: "Margin",
      measures: ["marginRate"],
      dates: "last30Days",
      scale: [20, 33, 37, 50],
      properties: { chartSeriesType: "linear", graphOrientation: "horizontal" },
    }),
    {
      id: 5,
      type: "trend",
      title: "Day by Day",
      measures: ["sales"],
      dates: "last30Days",
      unit: "day",
      isCompared: true,
      properties: placeOnGrids(gridArea(0, 11, 4, 5), gridArea(0, 8, 8, 5), gridArea(0, 3, 8, 6)),
    },
    makeBreakdown(),
    ...BREAKDOWNS,
    {
      id: 10,
      type: "scattergram",
      title: "Which Stores Need a Call",
      measures: ["sales", "marginRate", "planRate"],
      by: ["store", "department"],
      properties: {
        ...placeOnGrids(gridArea(0, 21, 4, 6), gridArea(0, 13, 8, 6), gridArea(0, 9, 8, 6)),
        // Phones have no room for so many points.
        hideForPhone: true,
      },
    },
    makeReminders(),
    ...REMINDERS,
  ];
  return {
    layout: "dl",
    slots: [widgets.map(({ id }) => id)],
    filters: ["region", "store"],
    header: "Every Hour Counts until New Year",
    background: "#E8EEF4",
    backgroundImage: "paper.svg",
    widgets,
  };
}

/**
 * Creates tabs with one widget each. On phones, the user swipes between them. Wider pages show the names of
 * the tabs.
 */
function makeBreakdown(): TabWidget {
  return {
    id: 6,
    type: "tabWidget",
    title: "Where It Sells",
    tabs: BREAKDOWNS.map(({ id, title }) => ({ tabName: title, widgets: [id] })),
    properties: {
      ...placeOnGrids(gridArea(0, 4, 4, 7), gridArea(0, 2, 8, 6), gridArea(8, 3, 4, 12)),
      singleWidget: true,
      breakpoints: [
        { name: "mobile", tabType: "carousel", tabStyle: "", showBorder: true },
        { name: "tablet", tabType: "tabs", tabStyle: "", showBorder: true },
        { name: "desktop", tabType: "tabs", tabStyle: "", showBorder: true },
      ],
    },
  };
}

const BREAKDOWNS: readonly DataWidget[] = [
  {
    id: 7,
    type: "comparative",
    title: "Regions",
    measures: ["sales", "plan"],
    by: ["region", "store"],
    dates: "last30Days",
  },
  {
    id: 8,
    type: "mix",
    title: "Departments",
    measures: ["sales"],
    by: ["department", "category", "product"],
    dates: "last30Days",
    properties: { chartSeriesType: "doughnut", enableChartDataLabels: true },
  },
  {
    id: 9,
    type: "comparative",
    title: "Products",
    measures: ["sales", "units", "stock"],
    by: ["product", "store"],
    dates: "last30Days",
    mode: "grid",
  },
];

/** Creates tabs with several widgets, and a different background for each tab. */
function makeReminders(): TabWidget {
  return {
    id: 11,
    type: "tabWidget",
    title: "Today in the Stores",
    tabs: [
      {
        tabName: "Before Opening",
        widgets: [12, 13],
        properties: {
          backgroundType: "color",
          backgroundColor: { r: 47, g: 94, b: 140, a: 20 },
          backgroundImage: "None",
        },
      },
      {
        tabName: "After Closing",
        widgets: [14],
        properties: {
          backgroundType: "image",
          backgroundColor: { r: 255, g: 255, b: 255, a: 100 },
          backgroundImage: "snow.svg",
        },
      },
    ],
    properties: {
      ...placeOnGrids(gridArea(0, 16, 4, 5), gridArea(0, 19, 8, 3), gridArea(0, 15, 12, 3)),
      singleWidget: false,
      breakpoints: [{ name: "mobile", tabType: "carousel", tabStyle: "", showBorder: true }],
    },
  };
}

const REMINDERS: readonly WidgetDefinition[] = [
  {
    id: 12,
    type: "content",
    title: "Shelves",
    content: "<p><b>Shelves</b><br>Fill up gifts under 20 € first.</p>",
    properties: placeOnGrids(gridArea(0, 0, 4, 2), gridArea(0, 0, 4, 2), gridArea(0, 0, 6, 2)),
  },
  {
    id: 13,
    type: "content",
    title: "Tills",
    content: "<p><b>Tills</b><br>All of them open from 11 to 19 h.</p>",
    properties: placeOnGrids(gridArea(0, 2, 4, 2), gridArea(4, 0, 4, 2), gridArea(6, 0, 6, 2)),
  },
  {
    id: 14,
    type: "content",
    title: "Deliveries",
    content: "<p><b>Deliveries</b><br>The night lorry comes at 22 h. Leave the ramp free.</p>",
    properties: placeOnGrids(gridArea(0, 0, 4, 2), gridArea(0, 0, 8, 2), gridArea(0, 0, 12, 2)),
  },
];
