import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import type { Viewer } from "../Viewer.ts";
import { createViewOpener, type Tool } from "./Tool.ts";

const countsExceptions = ({ type }: ViewerWidget) => type === "dimensionexception";

export const exceptionTools: readonly Tool[] = [
  {
    title: "Drill into Exceptions",
    group: "widget",
    isUsable: (widget) =>
      countsExceptions(widget) &&
      !widget.isGrid &&
      widget.record.getPath("selectedMember.hostCode") !== undefined,
    open: createViewOpener("ExceptionChartDrillingDialog", describeDrill, { width: 160 }),
  },
  {
    title: "Exception Columns",
    group: "widget",
    isUsable: countsExceptions,
    open: createViewOpener("EditExceptionColumnsDialog", describeColumns, { width: 300 }),
  },
];

/** Describes the drill-down into the member that is selected in the chart. */
function describeDrill({ selectedWidget, dashboard }: Viewer): object {
  return {
    visibilityMap: { passedThis: true, passedLast: true, failedThis: true, failedLast: true },
    doDownlevel: (exceptionColumnType?: string) =>
      dashboard?.sendAction({
        action: "updateWidgetContext",
        widgetId: selectedWidget?.id,
        exceptionColumnType,
        focusPath: JSON.stringify(selectedWidget?.record.get("selectedPath")),
      }),
  };
}

function describeColumns({ selectedWidget, dashboard, windows }: Viewer): object {
  const configuration = { type: "measuresdialog", widget: selectedWidget?.title };
  return {
    sid: dashboard?.sid,
    widgetId: selectedWidget?.id,
    allowShowMeasuresButton: true,
    // Closing a window also closes the windows opened from it. So this one opens after the current window has
    // closed.
    openMeasuresDialog: () => queueMicrotask(() => windows.openDialog(configuration)),
  };
}
