import { toList, toObject } from "../../src/shared/core/json.ts";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import type { Viewer } from "../Viewer.ts";
import { openView, type Tool } from "./Tool.ts";

/** Opens the only dialog about grids that the menus of the grids don't contain. */
export const dateDisplay: Tool = {
  title: "Date Display",
  group: "widget",
  fits: showsDates,
  open: openView("DateDisplayDialog", describeDateDisplay, { width: 300 }),
};

/** Whether the widget is a grid with dates in its headers. These are the headers that can be customised. */
function showsDates({ record, isGrid }: ViewerWidget): boolean {
  const items = ["columns", "rows"]
    .flatMap((axis) => Object.values(toObject(record.getPath(`swapGrid.${axis}.headerMap`))))
    .flatMap((header) => toList(toObject(header).menuItems));
  return isGrid && items.some((item) => toObject(item).name === "customizeHeader");
}

function describeDateDisplay({ chosen, dashboard }: Viewer): object {
  const read = (name: string) => chosen?.record.getPath(`properties.${name}`);
  return {
    dateDescription: read("dateDescription") === true,
    dateDetailed: read("dateDetailed") !== false,
    dateIncludeDayOfWeek: read("dateIncludeDayOfWeek") === true,
    onSave: (dateDescription: boolean, dateDetailed: boolean, dateIncludeDayOfWeek: boolean) =>
      dashboard?.save({
        action: "updateWidgetContext",
        widgetId: chosen?.id,
        properties: JSON.stringify({ dateDescription, dateDetailed, dateIncludeDayOfWeek }),
      }),
  };
}
