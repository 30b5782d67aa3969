import { toList, toObject } from "../../src/shared/core/json.ts";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import type { Viewer } from "../Viewer.ts";
import { createViewOpener, type Tool } from "./Tool.ts";

/** Opens the only dialog about grids that the menus of the grids don't contain. */
export const dateDisplayTool: Tool = {
  title: "Date Display",
  group: "widget",
  isUsable: showsDates,
  open: createViewOpener("DateDisplayDialog", describeDateDisplay, { width: 300 }),
};

/** Whether the widget is a grid with dates in its headers. These are the headers that can be customised. */
function showsDates({ record, isGrid }: ViewerWidget): boolean {
  const items = ["columns", "rows"]
    .flatMap((axis) => Object.values(toObject(record.getPath(`swapGrid.${axis}.headerMap`))))
    .flatMap((header) => toList(toObject(header).menuItems));
  return isGrid && items.some((item) => toObject(item).name === "customizeHeader");
}

function describeDateDisplay({ selectedWidget, dashboard }: Viewer): object {
  const read = (name: string) => selectedWidget?.record.getPath(`properties.${name}`);
  return {
    dateDescription: read("dateDescription") === true,
    dateDetailed: read("dateDetailed") !== false,
    dateIncludeDayOfWeek: read("dateIncludeDayOfWeek") === true,
    onSave: (dateDescription: boolean, dateDetailed: boolean, dateIncludeDayOfWeek: boolean) =>
      dashboard?.sendActionOrThrow({
        action: "updateWidgetContext",
        widgetId: selectedWidget?.id,
        properties: JSON.stringify({ dateDescription, dateDetailed, dateIncludeDayOfWeek }),
      }),
  };
}
