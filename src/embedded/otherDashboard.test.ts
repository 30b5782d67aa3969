import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ViewerRecord } from "../../sample-viewer/dashboard/ViewerRecord.ts";
import { ExceptionColumns } from "./exceptions/ExceptionColumns.ts";
import { makeColumnDef } from "./grid/columns/buildGridColumnDefs.ts";
import { GridWidget } from "./grid/GridWidget.ts";
import { selectMember } from "./grid/members/selectMember.ts";
import { openHeaderCustomizationDialog } from "./grid/menus/gridDialogs.ts";
import { buildColumnMenuTarget } from "./grid/menus/MenuTarget.ts";
import { GridLine } from "./grid/rows/GridLine.ts";
import { GridPrecision } from "./grid-dialogs/precision/GridPrecision.ts";
import { MultiSort } from "./grid-dialogs/sort/MultiSort.ts";
import { SparklineSetup } from "./grid-dialogs/sparkline/SparklineSetup.ts";
import { TemporalOverride } from "./grid-dialogs/time-frames/TemporalOverride.ts";
import { reportFailure } from "./host/failures.ts";
import type { RequestFailure } from "./host/request.ts";
import { addMeasures, type Task } from "./quick-actions/quickActionRequests.ts";
import { WidgetLinking } from "./widget-linking/WidgetLinking.ts";
import type { DialogExchange } from "./window/DialogExchange.ts";

const hostFunction = vi.fn();
const handle = vi.fn(async () => ({}));
const answers: ((answer: Response) => void)[] = [];
let sid = "";

beforeEach(() => {
  sid = "7";
  hostFunction.mockClear();
  answers.length = 0;
  vi.stubGlobal("fetch", () => new Promise((resolve) => answers.push(resolve)));
  vi.stubGlobal("RuntimeConfig", { getSID: () => sid });
  vi.stubGlobal("EmbeddedViewApi", { handleWidgetResponse: hostFunction });
  vi.stubGlobal("WidgetUtil", { updateWidgetWithContext: hostFunction });
  vi.stubGlobal("GlobalEvents", { fireEvent: hostFunction });
  vi.stubGlobal("MessageBox", { error: hostFunction });
  vi.stubGlobal("RESOURCES", { DASHBOARD_LEFT: "Left" });
});
afterEach(() => vi.unstubAllGlobals());

const about = { widgetId: 1, dashboardSid: "7", dataIndex: "sales" };
const FRAME = { value: 0, label: "Now", dateSetupId: 1, timeFrame: 0 };

/**
 * Each entry starts something in a dashboard, and returns a function that saves it. Dialogs are closed before
 * the answer arrives.
 */
const saves: Readonly<Record<string, () => () => Promise<unknown>>> = {
  links: () => {
    const linking = new WidgetLinking({ items: [] }, 1);
    return () => leave(linking, () => linking.save("7"));
  },
  sorts: () => {
    const sort = new MultiSort({});
    return () => leave(sort, () => sort.saveSorts(1, "7"));
  },
  trends: () => {
    const setup = new SparklineSetup(about);
    return () => leave(setup, () => setup.save());
  },
  "decimal places": () => {
    const precision = new GridPrecision({ ...about, cachedValue: 2 });
    return () => leave(precision, () => precision.save());
  },
  "time frames": () => {
    const override = new TemporalOverride(about);
    const reading = override.exchange.load();
    answers.pop()?.(Response.json({ options: [FRAME] }));
    return () => reading.then(() => leave(override, () => override.save()));
  },
  "columns of exceptions": () => {
    const columns = new ExceptionColumns("7", 1);
    return () => columns.save();
  },
  figures: () => {
    const grid = makeGrid();
    return () => grid.sentFigures.save(PLACE, 7, "7");
  },
  "selected members": () => {
    const selecting = selectMember(makeGrid(), PLACE);
    return () => selecting;
  },
  "measures of a quick action": () => () => addMeasures(TASK, []).catch(reportFailure),
};

const ROW = { rowId: "r", hostcode: "S-1", groupBy: 1 };
const PLACE = {
  line: new GridLine(0, ROW),
  def: makeColumnDef("sales", { sortable: true }),
  isTotal: false,
};

function makeGrid(): GridWidget {
  const properties = { rowsGroupedBySansDefault: "firstBy" };
  return new GridWidget({
    widgetRecord: new ViewerRecord({ id: 1, properties, swapGrid: { records: [ROW] } }),
    widgetId: 1,
    sendRequest: handle,
    updateWidget: hostFunction,
    invokeApi: hostFunction,
  });
}

const TASK = {
  action: { apiSubmit: "api/measures" },
  page: { dashboardSessionId: "7" },
  hostApi: { handleWidgetResponse: hostFunction },
} as unknown as Task;

function leave({ exchange }: { readonly exchange: DialogExchange }, save: () => Promise<unknown>) {
  const saving = save();
  exchange.closeDialog(() => undefined);
  return saving;
}

const OLD = { id: 1, title: "Old", widget: { id: 1 }, widgets: [{ id: 1 }] };

test.each(Object.keys(saves))(
  "%s saved in the previous dashboard are not shown in the next one",
  async (name) => {
    for (const status of [200, 500]) {
      // The user must know that a typed figure was not saved.
      const isToldAnyway = name === "figures" && status === 500;
      for (const [atSave, atAnswer] of [
        ["7", "7"],
        ["7", "8"],
        ["8", "8"],
      ] as const) {
        hostFunction.mockClear();
        sid = "7";
        const save = saves[name]?.();
        sid = atSave;
        const saving = save?.();
        await vi.waitFor(() => expect(answers).toHaveLength(1));
        sid = atAnswer;
        answers.pop()?.(Response.json(OLD, { status }));
        await saving;
        expect(hostFunction.mock.calls.length > 0).toBe(isToldAnyway || atAnswer === "7");
      }
    }
  },
);

test("a page without dashboard handles has only one dashboard, and shows what was saved there", async () => {
  vi.stubGlobal("RuntimeConfig", {});
  const saving = saves.links?.()();
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  answers.pop()?.(Response.json(OLD));
  await saving;
  expect(hostFunction).toHaveBeenCalledOnce();
});

const BUTTON = {} as Element;

/** Each entry starts a gesture in a grid, and returns a function that finishes it. */
const gestures: Readonly<Record<string, (grid: GridWidget) => () => unknown>> = {
  "a click that may become a double click": (grid) => {
    grid.clicks.handleClick(PLACE, { shiftKey: false } as MouseEvent);
    return () => undefined;
  },
  "a menu": (grid) => {
    grid.menu.openForColumn(PLACE.def, BUTTON);
    return () => grid.menu.runItem({ text: "Remove", act: () => void grid.toggleSort(PLACE.def) });
  },
  "the window for a header": (grid) => {
    const createEmbeddedDialog = vi.fn();
    vi.stubGlobal("EmbeddedDialogCreator", { createEmbeddedDialog });
    vi.stubGlobal("EmbeddedViews", { dialogs: {} });
    openHeaderCustomizationDialog({
      grid,
      target: buildColumnMenuTarget(grid, PLACE.def),
      button: BUTTON,
    });
    const [, { onSave }] = createEmbeddedDialog.mock.lastCall ?? [];
    return () => onSave(0, {}).catch(({ message }: RequestFailure) => expect(message).toBe("Left"));
  },
};

test.each(Object.keys(gestures))(
  "if another dashboard opens meanwhile, %s changes nothing there",
  async (name) => {
    for (const atEnd of ["7", "8"]) {
      handle.mockClear();
      answers.length = 0;
      sid = "7";
      const end = gestures[name]?.(makeGrid());
      sid = atEnd;
      await end?.();
      await new Promise((resolve) => setTimeout(resolve, 300));
      expect(handle.mock.calls.length + answers.length).toBe(atEnd === "7" ? 1 : 0);
    }
  },
);
