import type { WidgetDefinition } from "../../widgets/definition.ts";
import type { DashboardContent } from "../definition.ts";
import { type Place, place, placeOnGrids } from "../layouts.ts";
import { writeVisitorCalendar } from "./visitorCalendar.ts";

/** A dashboard for planning the staff of a store. It shows when customers come, and what they buy. */
export function makeStaffPlan(): DashboardContent {
  const widgets: WidgetDefinition[] = [
    {
      ...makeButton(1, "Antwerp", "filter", [at(0, 0, 2), at(0, 0, 2), at(0, 0, 2)]),
      members: { store: ["S-08"] },
    },
    {
      ...makeButton(2, "Ghent", "filter", [at(2, 0, 2), at(2, 0, 2), at(2, 0, 2)]),
      members: { store: ["S-09"] },
    },
    {
      ...makeButton(3, "Last 30 Days", "dateRange", [at(0, 1, 4), at(4, 0, 4), at(4, 0, 2)]),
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
      page: { name: "Visitor calendar", write: writeVisitorCalendar },
      properties: placeOnGrids(place(0, 2, 4, 9), place(0, 1, 8, 9), place(0, 1, 8, 9)),
    },
    {
      id: 5,
      type: "comparative",
      title: "Where They Need Help",
      measures: ["units"],
      by: ["department", "category"],
      dates: "last13Weeks",
      properties: placeOnGrids(place(0, 11, 4, 5), place(0, 10, 8, 5), place(8, 1, 4, 9)),
    },
    {
      ...makeButton(
        6,
        "Store Manager's Day",
        "dashboard",
        [at(0, 16, 4), at(0, 15, 4), at(6, 0, 3)],
        PLAIN,
      ),
      opens: "/Published/Store+Manager's+Day",
    },
    {
      ...makeButton(
        7,
        "Book Temporary Staff",
        "url",
        [at(0, 17, 4), at(4, 15, 4), at(9, 0, 3)],
        LEAVING,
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
  places: Parameters<typeof placeOnGrids>,
  look = LOOK,
) {
  const properties = {
    ...placeOnGrids(...places),
    showBorder: false,
    actionType,
    buttonText: title,
    ...look,
  };
  return { id, type: "button", title, properties } as const;
}

const at = (x: number, y: number, width: number): Place => ({ x, y, width, height: 1 });

const LOOK = {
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
const PLAIN = {
  ...LOOK,
  labelColor: "#2F5E8C",
  backgroundColor: "#FFFFFF",
  borderSize: 1,
  borderColor: "#2F5E8C",
};

const LEAVING = {
  ...PLAIN,
  iconFile: "leave.svg",
  iconPosition: "right",
  iconWidth: 16,
  iconHeight: 16,
};
