import type { WidgetDefinition } from "../../widgets/definition.ts";
import type { DashboardContent } from "../definition.ts";
import { type Place, placeOnGrids } from "../layouts.ts";

const mobile = (y: number, height: number): Place => ({ x: 0, y, width: 4, height });

/** A dashboard without fixed slots: each widget has its place on a grid for each width of screen. */
export function makeStoreDay(): DashboardContent {
  const widgets: WidgetDefinition[] = [
    {
      id: 1,
      type: "html",
      title: "Good Morning",
      content:
        "<style>body { padding: 0 16px }</style><h2>Good morning!</h2><p>Black Week is over. Please check the <b>returns desk</b> twice a day.</p>",
      properties: placeOnGrids(mobile(0, 2), { x: 0, y: 0, width: 5, height: 2 }),
    },
    {
      id: 2,
      type: "image",
      title: "Window of the Week",
      content: "window.svg",
      properties: placeOnGrids(mobile(2, 2), { x: 5, y: 0, width: 3, height: 2 }),
    },
    {
      id: 3,
      type: "button",
      title: "Last 30 Days",
      dates: "last30Days",
      properties: {
        ...placeOnGrids(mobile(4, 1), { x: 0, y: 2, width: 2, height: 1 }),
        actionType: "dateRange",
        buttonText: "Last 30 Days",
        ...LOOK,
      },
    },
    {
      id: 4,
      type: "button",
      title: "Only Antwerp",
      members: { store: ["S-08"] },
      properties: {
        ...placeOnGrids(mobile(5, 1), { x: 2, y: 2, width: 2, height: 1 }),
        actionType: "filter",
        buttonText: "Only Antwerp",
        ...LOOK,
      },
    },
    {
      id: 5,
      type: "button",
      title: "Company Website",
      navigationUrl: "https://example.com/",
      properties: {
        ...placeOnGrids(mobile(6, 1), { x: 4, y: 2, width: 4, height: 1 }),
        actionType: "url",
        buttonText: "Company Website",
        ...LOOK,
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
      properties: placeOnGrids(mobile(7, 5), { x: 0, y: 3, width: 8, height: 5 }),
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
        ...placeOnGrids(mobile(12, 7), { x: 0, y: 8, width: 8, height: 7 }),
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
      properties: placeOnGrids(mobile(0, 6), { x: 0, y: 0, width: 8, height: 6 }),
    },
    {
      id: 9,
      type: "mix",
      title: "Categories",
      measures: ["sales"],
      by: ["category", "product"],
      properties: placeOnGrids(mobile(0, 5), { x: 0, y: 0, width: 4, height: 6 }),
    },
    {
      id: 10,
      type: "comparative",
      title: "Products",
      measures: ["sales", "units"],
      by: ["product"],
      mode: "grid",
      properties: placeOnGrids(mobile(5, 6), { x: 4, y: 0, width: 4, height: 6 }),
    },
    {
      id: 11,
      type: "content",
      title: "Opening Hours",
      content: "<p>Open on the four Sundays before Christmas, from 12 to 18 h.</p>",
      properties: placeOnGrids(mobile(19, 2), { x: 0, y: 15, width: 8, height: 2 }),
    },
  ];
  return {
    layout: "dl",
    slots: [widgets.map(({ id }) => id)],
    filters: ["region", "store"],
    widgets,
  };
}

const LOOK = {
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
