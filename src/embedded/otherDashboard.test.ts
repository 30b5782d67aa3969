import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ViewerRecord } from "../../sample-viewer/dashboard/ViewerRecord.ts";
import { ExceptionColumns } from "./exceptions/ExceptionColumns.ts";
import { makeColumnDef } from "./grid/columns/buildGridColumnDefs.ts";
import { GridWidget } from "./grid/GridWidget.ts";
import { selectMember } from "./grid/members/selectMember.ts";
import { GridLine } from "./grid/rows/GridLine.ts";
import { saveFigure } from "./grid/saveFigure.ts";
import { GridPrecision } from "./grid-dialogs/precision/GridPrecision.ts";
import { MultiSort } from "./grid-dialogs/sort/MultiSort.ts";
import { SparklineSetup } from "./grid-dialogs/sparkline/SparklineSetup.ts";
import { TemporalOverride } from "./grid-dialogs/time-frames/TemporalOverride.ts";
import { reportFailure } from "./host/failures.ts";
import { submitMeasures, type Task } from "./quick-actions/QuickActionService.ts";
import { WidgetLinking } from "./widget-linking/WidgetLinking.ts";

const told = vi.fn();
const answers: ((answer: Response) => void)[] = [];
let sid = "";

beforeEach(() => {
  sid = "7";
  told.mockClear();
  answers.length = 0;
  vi.stubGlobal("fetch", () => new Promise((resolve) => answers.push(resolve)));
  vi.stubGlobal("RuntimeConfig", { getSID: () => sid });
  vi.stubGlobal("EmbeddedViewApi", { handleWidgetResponse: told });
  vi.stubGlobal("WidgetUtil", { updateWidgetWithContext: told });
  vi.stubGlobal("GlobalEvents", { fireEvent: told });
  vi.stubGlobal("MessageBox", { error: told });
});
afterEach(() => vi.unstubAllGlobals());

const about = { widgetId: 1, dashboardSid: "7", dataIndex: "sales" };
const FRAME = { value: 0, label: "Now", dateSetupId: 1, timeFrame: 0 };

/** Each has a window that its user has closed since. */
const saves: Readonly<Record<string, () => Promise<unknown>>> = {
  links: () => leave(new WidgetLinking({ items: [] }, 1), (linking) => linking.save("7")),
  sorts: () => leave(new MultiSort({}), (sort) => sort.requestUpdateSorts(1, "7")),
  trends: () => leave(new SparklineSetup(about), (setup) => setup.save()),
  "decimal places": () =>
    leave(new GridPrecision({ ...about, cachedValue: 2 }), (precision) => precision.save()),
  "time frames": async () => {
    const override = new TemporalOverride(about);
    const reading = override.exchange.load();
    answers.pop()?.(Response.json({ options: [FRAME] }));
    await reading;
    return leave(override, () => override.save());
  },
  "columns of exceptions": () => new ExceptionColumns("7", 1).save(),
  figures: () => saveFigure(makeGrid(), PLACE, 7),
  "selected members": () => selectMember(makeGrid(), PLACE),
  "measures of a quick action": () => submitMeasures(TASK, []).catch(reportFailure),
};

const ROW = { rowId: "r", hostcode: "S-1", groupBy: 1 };
const PLACE = { line: new GridLine(0, ROW), def: makeColumnDef("sales", {}), isTotal: false };

function makeGrid(): GridWidget {
  const properties = { rowsGroupedBySansDefault: "firstBy" };
  return new GridWidget({
    widgetRecord: new ViewerRecord({ id: 1, properties, swapGrid: { records: [ROW] } }),
    widgetId: 1,
    getDataHandlerData: async () => undefined,
    updateWidget: told,
    invokeApi: told,
  });
}

const TASK = {
  action: { apiSubmit: "api/measures" },
  page: {},
  hostApi: { handleWidgetResponse: told },
} as unknown as Task;

function leave<State extends { readonly exchange: { leave(close: () => void): void } }>(
  state: State,
  save: (state: State) => Promise<unknown>,
) {
  const saving = save(state);
  state.exchange.leave(() => undefined);
  return saving;
}

const OLD = { id: 1, title: "Old", widget: { id: 1 }, widgets: [{ id: 1 }] };

test.each(Object.keys(saves))(
  "a dashboard shows and tells nothing of the %s that were saved in the last one",
  async (name) => {
    for (const answer of [() => Response.json(OLD), () => new Response("", { status: 500 })]) {
      for (const isLeft of [false, true]) {
        told.mockClear();
        sid = "7";
        const saving = saves[name]?.();
        await vi.waitFor(() => expect(answers).toHaveLength(1));
        if (isLeft) sid = "8";
        answers.pop()?.(answer());
        await saving;
        expect(told.mock.calls.length > 0).toBe(!isLeft);
      }
    }
  },
);
