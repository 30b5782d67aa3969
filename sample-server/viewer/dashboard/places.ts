import type { DashboardContent } from "../../dashboards/definition.ts";
import { BREAKPOINTS, type Place } from "../../dashboards/layouts.ts";
import { isDataWidget } from "../../widgets/answer.ts";
import type { WidgetDefinition } from "../../widgets/definition.ts";
import { type Fields, toFields, toList } from "../../widgets/json.ts";

const DESKTOP = "desktop";

/** The grid of large screens, however wide they are. */
export const GRID = {
  ...BREAKPOINTS.find(({ name }) => name === DESKTOP),
  breakpoint: 0,
  maxWidth: 0,
};

/** In columns and rows, by the ids of the widgets. */
export type Places = ReadonlyMap<number, Place>;

const CHARTS_IN_ROW = 3;
const CHART = { width: 4, height: 4 };
const GRID_WIDGET = { width: 12, height: 8 };

/** Where each widget stands: as a user has left it, as the dashboard says, or in its row. */
export function placeWidgets({ widgets }: DashboardContent, moved: Places, inRows: Places) {
  return new Map(
    widgets.map((widget) => {
      const place = moved.get(widget.id) ??
        findOwnPlace(widget) ??
        inRows.get(widget.id) ?? { x: 0, y: 0, ...CHART };
      const { x, y, width, height } = place;
      return [widget.id, { breakpointName: DESKTOP, position: { x, y }, size: { width, height } }];
    }),
  );
}

function findOwnPlace({ properties = {} }: WidgetDefinition): Place | undefined {
  const layouts = toList(properties.layoutConfig).map(toFields);
  const found = layouts.find(({ breakpointName }) => breakpointName === DESKTOP);
  return found && readPlace({ ...toFields(found.position), ...toFields(found.size) });
}

/** In whole columns and rows, whatever a page has sent. */
export function readPlace({ x, y, width, height }: Fields): Place {
  const whole = (value: unknown, least: number) => Math.max(Math.round(Number(value)) || 0, least);
  return { x: whole(x, 0), y: whole(y, 0), width: whole(width, 1), height: whole(height, 1) };
}

/** Dashboards with fixed slots: a row of charts, the grids, and whatever is left. */
export function arrangeInRows({ widgets, slots }: DashboardContent): Places {
  const turnOf = ({ id }: WidgetDefinition) => Math.max(...slots.map((slot) => slot.indexOf(id)));
  const inTurn = widgets.toSorted((one, other) => turnOf(one) - turnOf(other));
  const charts = inTurn.filter((widget) => !isGrid(widget));
  const grids = inTurn.filter(isGrid);
  const gridRows = grids.length * GRID_WIDGET.height;
  return new Map([
    ...charts.map(({ id }, index): [number, Place] => {
      const row = Math.floor(index / CHARTS_IN_ROW);
      const x = (index % CHARTS_IN_ROW) * CHART.width;
      return [id, { x, y: row * CHART.height + (row > 0 ? gridRows : 0), ...CHART }];
    }),
    ...grids.map(({ id }, index): [number, Place] => {
      const above = charts.length > 0 ? CHART.height : 0;
      return [id, { x: 0, y: above + index * GRID_WIDGET.height, ...GRID_WIDGET }];
    }),
  ]);
}

function isGrid(widget: WidgetDefinition): boolean {
  return isDataWidget(widget) && widget.mode === "grid";
}
