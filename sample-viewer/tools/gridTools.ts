import { isObject, type JsonObject, toList, toObject } from "../../src/shared/core/json.ts";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import type { Viewer } from "../Viewer.ts";
import { openView, type Tool } from "./Tool.ts";

interface Header extends JsonObject {
  readonly id: string;
}

/** The first header of a grid in whose menu the server offers something. */
function findHeader({ record, isGrid }: ViewerWidget, item: string): Header | undefined {
  if (!isGrid) return undefined;
  const found = ["columns", "rows"]
    .flatMap((axis) => Object.entries(toObject(record.getPath(`swapGrid.${axis}.headerMap`))))
    .find(([, header]) => namesOf(toObject(header).menuItems).includes(item));
  return found && { ...toObject(found[1]), id: found[0] };
}

function namesOf(items: unknown): readonly unknown[] {
  return toList(items).map((item) => toObject(item).name);
}

/** A dialog about one column, which is opened for the first one that has it in its menu. */
function forColumn(
  title: string,
  item: string,
  open: (viewer: Viewer, widget: ViewerWidget, header: Header) => void,
): Tool {
  return {
    title,
    group: "widget",
    fits: (widget) => findHeader(widget, item) !== undefined,
    open(viewer) {
      const { chosen } = viewer;
      const header = chosen && findHeader(chosen, item);
      if (header) open(viewer, chosen, header);
    },
  };
}

export const gridTools: readonly Tool[] = [
  forColumn("Custom Sort", "customSort", (viewer, widget) => void openSorts(viewer, widget)),
  forColumn("Customize Header", "customizeHeader", openHeader),
  {
    title: "Date Display",
    group: "widget",
    // Dates stand in headers that can be customized.
    fits: (widget) => findHeader(widget, "customizeHeader") !== undefined,
    open: openView("dialogs.DateDisplayDialog", describeDateDisplay, { width: 300 }),
  },
  forColumn("Decimal Places", "precision", openPrecision),
  forColumn("Override Time Frames", "temporalOverride", ({ hostApi, dashboard }, widget, { id }) =>
    hostApi.spawnTemporalOverrideDialog?.(widget.record, id, dashboard?.sid),
  ),
  forColumn("Trend Sparkline", "timeSeriesSpark", ({ hostApi, dashboard }, { record }, header) => {
    const { id, sparkLineOptions } = header;
    const options = isObject(sparkLineOptions) ? [sparkLineOptions] : [];
    hostApi.spawnSparklineSetupDialog?.(record, id, dashboard?.sid, ...options);
  }),
];

async function openSorts({ hostApi, dashboard, windows }: Viewer, { id, record }: ViewerWidget) {
  // A grid that was sorted by a click on a header has told nobody but the server.
  await dashboard?.handle({ action: "updateWidgetContext", widgetId: id });
  // The second of two quick clicks.
  if (windows.top) return;
  const gridData = { sortInfo: record.getPath("swapGrid.sortInfo") };
  hostApi.onMultiSortRequested?.(id, dashboard?.sid, gridData);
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

function openPrecision(
  { windows, dashboard }: Viewer,
  { id, element }: ViewerWidget,
  column: Header,
) {
  const dialog = windows.createEmbeddedDialog(
    "dialogs.GridPrecisionDialog",
    {
      dataIndex: column.id,
      widgetId: id,
      dashboardSid: dashboard?.sid,
      getParentContainer: () => dialog,
    },
    {
      width: 300,
      height: 110,
      className: "precision-grid-window",
      isResizable: true,
      closesOnMask: true,
    },
  );
  dialog.showBy(element, "t-t?");
}

function openHeader(viewer: Viewer, { id, element, record }: ViewerWidget, header: Header) {
  const { dateSetupIndex, dateSetupId } = header;
  const infos = toList(record.getPath("context.dateSetupInfos")).map(toObject);
  const info = infos.find(({ id }) => id === dateSetupId);
  const properties = {
    previousCustomHeaderConfig: info?.customHeaderConfiguration,
    dateSetupIndex,
    dateSetupId,
    appliedFilters: record.get("filters"),
    onSave: (index: number, configuration: object) =>
      viewer.dashboard?.save({
        action: "setCustomDateHeader",
        dateSetupIndex: index,
        widgetId: id,
        widgetType: record.get("type"),
        customHeaderConfiguration: JSON.stringify(configuration),
      }),
  };
  const settings = { width: 300, height: 465, isResizable: true, closesOnMask: true };
  viewer.windows
    .createEmbeddedDialog("dialogs.HeaderCustomizationDialog", properties, settings)
    .showBy(element, "t-t?");
}
