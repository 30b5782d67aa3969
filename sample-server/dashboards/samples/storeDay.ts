import type { WidgetDefinition } from "../../widgets/definition.ts";
import type { DashboardContent } from "../DashboardContent.ts";
import { gridArea, placeOnGrids } from "../layouts.ts";

const phoneArea = (y: number, height: number) => gridArea(0, y, 4, height);

/**
 * A dashboard without fixed slots. Each widget has a position on the grids for phones, tablets and desktops.
 */
export function makeStoreDayDashboard(): DashboardContent {
  const widgets: WidgetDefinition[] = [
    {
      id: 1,
      type: "html",
      title: "Good Morning",
      content:
        "<style>body { padding: 0 16px } h2 { margin: 8px 0 4px } p { margin: 0 }</style><h2>Good morning!</h2><p>Black Week is over. Please check the <b>returns desk</b> twice a day.</p>",
      properties: placeOnGrids(phoneArea(0, 2), gridArea(0, 0, 5, 2), gridArea(0, 0, 5, 2)),
    },
    {
      id: 2,
      type: "image",
      title: "Window of the Week",
      content: "window.svg",
      properties: placeOnGrids(phoneArea(2, 2), gridArea(5, 0, 3, 2), gridArea(5, 0, 3, 2)),
    },
    {
      id: 3,
      type: "button",
      title: "Last 30 Days",
      dates: "last30Days",
      properties: {
        ...placeOnGrids(phoneArea(4, 1), gridArea(0, 2, 2, 1), gridArea(8, 0, 2, 1)),
        actionType: "dateRange",
        buttonText: "Last 30 Days",
        ...BUTTON_STYLE,
      },
    },
    {
      id: 4,
      type: "button",
      title: "Only Antwerp",
      members: { store: ["S-08"] },
      properties: {
        ...placeOnGrids(phoneArea(5, 1), gridArea(2, 2, 2, 1), gridArea(10, 0, 2, 1)),
        actionType: "filter",
        buttonText: "Only Antwerp",
        ...BUTTON_STYLE,
      },
    },
    {
      id: 5,
      type: "button",
      title: "Company Website",
      navigationUrl: "https://example.com/",
      properties: {
        ...placeOnGrids(phoneArea(6, 1), gridArea(4, 2, 4, 1), gridArea(8, 1, 4, 1)),
        actionType: "url",
        buttonText: "Company Website",
        ...BUTTON_STYLE,
      },
    },
    {
      id: 6,
      type: "trend",
      title: "Sales by Day",
      measures: ["sales"],
      dates: "last30Days",
      unit: "day",
      isCompared: true,
      properties: placeOnGrids(phoneArea(7, 5), gridArea(0, 3, 8, 5), gridArea(0, 2, 5, 7)),
    },
    {
      id: 7,
      type: "tabWidget",
      title: "Details",
      tabs: [
        { tabName: "Departments", widgets: [8] },
        { tabName: "Products", widgets: [9, 10] },
      ],
      properties: {
        ...placeOnGrids(phoneArea(12, 7), gridArea(0, 8, 8, 7), gridArea(5, 2, 7, 7)),
        singleWidget: false,
        breakpoints: [{ name: "mobile", tabType: "tabs", tabStyle: "", showBorder: true }],
      },
    },
    {
      id: 8,
      type: "comparative",
      title: "Sales by Department",
      measures: ["sales", "plan"],
      by: ["department", "category", "product"],
      properties: placeOnGrids(phoneArea(0, 6), gridArea(0, 0, 8, 6), gridArea(0, 0, 12, 6)),
    },
    {
      id: 9,
      type: "mix",
      title: "Categories",
      measures: ["sales"],
      by: ["category", "product"],
      properties: placeOnGrids(phoneArea(0, 5), gridArea(0, 0, 4, 6), gridArea(0, 0, 6, 6)),
    },
    {
      id: 10,
      type: "comparative",
      title: "Products",
      measures: ["sales", "units"],
      by: ["product"],
      mode: "grid",
      properties: placeOnGrids(phoneArea(5, 6), gridArea(4, 0, 4, 6), gridArea(6, 0, 6, 6)),
    },
    {
      id: 11,
      type: "content",
      title: "Opening Hours",
      content: "<p>Open on the four Sundays before Christmas, from 12 to 18 h.</p>",
      properties: placeOnGrids(phoneArea(19, 2), gridArea(0, 15, 8, 2), gridArea(0, 9, 12, 2)),
    },
  ];
  return {
    layout: "dl",
    slots: [widgets.map(({ id }) => id)],
    filters: ["region", "store"],
    widgets,
  };
}

const BUTTON_STYLE = {
  labelSize: 15,
  labelColor: "#FFFFFF",
  fontFamily: "Open Sans",
  fontWeight: "600",
  fontStyle: "normal",
  backgroundColor: "#2F5E8C",
  borderSize: 0,
  borderColor: "#2F5E8C",
  borderShape: "rounded",
  iconFile: "",
  showBorder: false,
};
