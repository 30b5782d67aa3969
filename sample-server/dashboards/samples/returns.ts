import type { WidgetDefinition } from "../../widgets/definition.ts";
import type { DashboardContent } from "../DashboardContent.ts";
import { placeOnGrids } from "../layouts.ts";

/** A dashboard for the staff who handle returns: how much is returned, from where, and what to check. */
export function makeReturnsDashboard(): DashboardContent {
  const widgets: WidgetDefinition[] = [
    {
      id: 1,
      type: "trend",
      title: "Returns by Week",
      measures: ["returns"],
      dates: "last13Weeks",
      unit: "week",
      isCompared: true,
      properties: placeOnGrids(
        { x: 0, y: 0, width: 4, height: 5 },
        { x: 0, y: 3, width: 8, height: 5 },
        { x: 0, y: 0, width: 8, height: 6 },
      ),
    },
    {
      id: 2,
      type: "content",
      title: "Before You Refund",
      content:
        "<h3>Before you refund</h3><ul><li>Scan the receipt, not the label.</li><li>Open the box: are all parts there?</li><li>No label? Tap the product under “Stores”, and scan its code from your screen.</li><li>Anything above 250 € goes to the shift lead.</li></ul>",
      properties: placeOnGrids(
        { x: 0, y: 12, width: 4, height: 3 },
        { x: 0, y: 0, width: 5, height: 3 },
        { x: 8, y: 0, width: 4, height: 3 },
      ),
    },
    {
      id: 3,
      type: "image",
      title: "Returns Desk",
      content: "returns.svg",
      properties: {
        ...placeOnGrids(
          { x: 0, y: 15, width: 4, height: 3 },
          { x: 5, y: 0, width: 3, height: 3 },
          { x: 8, y: 3, width: 4, height: 3 },
        ),
        hideForPhone: true,
        // Some old dashboards have an empty object here, where others have a list.
        breakpoints: {},
      },
    },
    {
      id: 4,
      type: "tabWidget",
      title: "Where Returns Come from",
      tabs: [
        { tabName: "Departments", widgets: [5] },
        { tabName: "Stores", widgets: [6, 7] },
      ],
      properties: {
        ...placeOnGrids(
          { x: 0, y: 5, width: 4, height: 7 },
          { x: 0, y: 8, width: 8, height: 7 },
          { x: 0, y: 6, width: 12, height: 7 },
        ),
        singleWidget: false,
        breakpoints: [
          { name: "mobile", tabType: "carousel", tabStyle: "", showBorder: true },
          { name: "tablet", tabType: "tabs", tabStyle: "", showBorder: true },
          { name: "desktop", tabType: "tabs", tabStyle: "", showBorder: true },
        ],
      },
    },
    {
      id: 5,
      type: "comparative",
      title: "Returns by Department",
      measures: ["returns"],
      by: ["department", "category", "product"],
      properties: {
        ...placeOnGrids(
          { x: 0, y: 0, width: 4, height: 6 },
          { x: 0, y: 0, width: 8, height: 6 },
          { x: 0, y: 0, width: 12, height: 6 },
        ),
        showBorder: false,
      },
    },
    {
      id: 6,
      type: "comparative",
      title: "Returns by Store",
      measures: ["returnRate"],
      by: ["store", "department", "category", "product"],
      properties: {
        ...placeOnGrids(
          { x: 0, y: 0, width: 4, height: 6 },
          { x: 0, y: 0, width: 4, height: 6 },
          { x: 0, y: 0, width: 6, height: 6 },
        ),
        showBorder: false,
      },
    },
    {
      id: 7,
      type: "comparative",
      title: "Products That Come Back",
      measures: ["returns", "returnRate"],
      by: ["product", "store"],
      mode: "grid",
      grid: { hasArticleNumbers: true },
      properties: {
        ...placeOnGrids(
          { x: 0, y: 6, width: 4, height: 6 },
          { x: 4, y: 0, width: 4, height: 6 },
          { x: 6, y: 0, width: 6, height: 6 },
        ),
        showBorder: false,
      },
    },
  ];
  return {
    layout: "dl",
    slots: [widgets.map(({ id }) => id)],
    filters: ["region", "store"],
    widgets,
  };
}
