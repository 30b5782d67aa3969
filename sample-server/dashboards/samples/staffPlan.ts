import type { WidgetDefinition } from "../../widgets/definition.ts";
import type { DashboardContent } from "../DashboardContent.ts";
import { type GridArea, gridArea, placeOnGrids } from "../layouts.ts";
import { makeVisitorCalendarPage } from "./visitorCalendar.ts";

/** A dashboard for planning the staff of a store. It shows when customers come, and what they buy. */
export function makeStaffPlanDashboard(): DashboardContent {
  const widgets: WidgetDefinition[] = [
    {
      ...makeButton(1, "Antwerp", "filter", [
        buttonArea(0, 0, 2),
        buttonArea(0, 0, 2),
        buttonArea(0, 0, 2),
      ]),
      members: { store: ["S-08"] },
    },
    {
      ...makeButton(2, "Ghent", "filter", [
        buttonArea(2, 0, 2),
        buttonArea(2, 0, 2),
        buttonArea(2, 0, 2),
      ]),
      members: { store: ["S-09"] },
    },
    {
      ...makeButton(3, "Last 30 Days", "dateRange", [
        buttonArea(0, 1, 4),
        buttonArea(4, 0, 4),
        buttonArea(4, 0, 2),
      ]),
      dates: "last30Days",
    },
    {
      id: 4,
      type: "comparative",
      title: "When Customers Come",
      measures: ["visitors"],
      by: ["region", "store"],
      dates: "last13Weeks",
      unit: "week",
      customPage: { name: "Visitor calendar", write: makeVisitorCalendarPage },
      properties: placeOnGrids(gridArea(0, 2, 4, 9), gridArea(0, 1, 8, 9), gridArea(0, 1, 8, 9)),
    },
    {
      id: 5,
      type: "comparative",
      title: "Where They Need Help",
      measures: ["units"],
      by: ["department", "category"],
      dates: "last13Weeks",
      properties: placeOnGrids(gridArea(0, 11, 4, 5), gridArea(0, 10, 8, 5), gridArea(8, 1, 4, 9)),
    },
    {
      ...makeButton(
        6,
        "Store Manager's Day",
        "dashboard",
        [buttonArea(0, 16, 4), buttonArea(0, 15, 4), buttonArea(6, 0, 3)],
        OUTLINED_BUTTON,
      ),
      dashboardPath: "/Published/Store+Manager's+Day",
    },
    {
      ...makeButton(
        7,
        "Book Temporary Staff",
        "url",
        [buttonArea(0, 17, 4), buttonArea(4, 15, 4), buttonArea(9, 0, 3)],
        WEBSITE_BUTTON,
      ),
      navigationUrl: "https://example.com/",
    },
  ];
  return {
    layout: "dl",
    slots: [widgets.map(({ id }) => id)],
    filters: ["region", "store"],
    widgets,
  };
}

type ButtonAction = "filter" | "dateRange" | "dashboard" | "url";

function makeButton(
  id: number,
  title: string,
  actionType: ButtonAction,
  gridAreas: Parameters<typeof placeOnGrids>,
  style = FILLED_BUTTON,
) {
  const properties = {
    ...placeOnGrids(...gridAreas),
    showBorder: false,
    actionType,
    buttonText: title,
    ...style,
  };
  return { id, type: "button", title, properties } as const;
}

const buttonArea = (x: number, y: number, width: number): GridArea => ({ x, y, width, height: 1 });

const FILLED_BUTTON = {
  labelSize: 15,
  labelColor: "#FFFFFF",
  fontFamily: "Open Sans",
  fontWeight: "600",
  backgroundColor: "#2F5E8C",
  borderSize: 0,
  borderShape: "rounded",
  iconFile: "",
};

/** For buttons that open another dashboard. */
const OUTLINED_BUTTON = {
  ...FILLED_BUTTON,
  labelColor: "#2F5E8C",
  backgroundColor: "#FFFFFF",
  borderSize: 1,
  borderColor: "#2F5E8C",
};

const WEBSITE_BUTTON = {
  ...OUTLINED_BUTTON,
  iconFile: "leave.svg",
  iconPosition: "right",
  iconWidth: 16,
  iconHeight: 16,
};
