import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import type { Viewer } from "../Viewer.ts";
import { openView, type Tool } from "./Tool.ts";

const countsExceptions = ({ type }: ViewerWidget) => type === "dimensionexception";

export const exceptionTools: readonly Tool[] = [
  {
    title: "Drill into Exceptions",
    group: "widget",
    fits: (widget) =>
      countsExceptions(widget) &&
      !widget.isGrid &&
      widget.record.getPath("selectedMember.hostCode") !== undefined,
    open: openView("ExceptionChartDrillingDialog", describeDrill, { width: 160 }),
  },
  {
    title: "Exception Columns",
    group: "widget",
    fits: countsExceptions,
    open: openView("EditExceptionColumnsDialog", describeColumns, { width: 300 }),
  },
];

/** Describes the drill-down into the member that is selected in the chart. */
function describeDrill({ chosen, dashboard }: Viewer): object {
  return {
    visibilityMap: { passedThis: true, passedLast: true, failedThis: true, failedLast: true },
    doDownlevel: (exceptionColumnType?: string) =>
      dashboard?.handle({
        action: "updateWidgetContext",
        widgetId: chosen?.id,
        exceptionColumnType,
        focusPath: JSON.stringify(chosen?.record.get("selectedPath")),
      }),
  };
}

function describeColumns({ chosen, dashboard, windows }: Viewer): object {
  const configuration = { type: "measuresdialog", widget: chosen?.title };
  return {
    sid: dashboard?.sid,
    widgetId: chosen?.id,
    allowShowMeasuresButton: true,
    // Closing a window also closes the windows opened from it. So this one opens after the current window has
    // closed.
    openMeasuresDialog: () => queueMicrotask(() => windows.openDialog(configuration)),
  };
}
