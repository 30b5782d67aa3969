import type { Period } from "../../company/query.ts";
import {
  type ColumnGroup,
  type Columns,
  readPeriod,
  standAlone,
} from "../../widgets/grids/columns.ts";
import type { WidgetView } from "../../widgets/view.ts";

/** More would be no table any more. */
const MOST_COLUMNS = 20;

/** In a cross tab, the columns are members as well, followed by their sums. */
export function crossMembers(columns: Columns, view: WidgetView): Columns {
  const { widget, crossBy, range, measures } = view;
  if (widget.type !== "crosstab" || !crossBy) return columns;
  const members = crossBy.members.slice(0, MOST_COLUMNS);
  const periods: Period[] = members.map(({ hostCode }) => {
    const own = { dimension: crossBy, hostCodes: [hostCode] };
    return { ...range, filters: [...(range.filters ?? []), own] };
  });
  const makeGroup = (id: string, text: string, period: number): ColumnGroup => {
    const own = measures.map((measure) => readPeriod(measure, period, id));
    const [only] = own;
    return only && own.length === 1 ? standAlone({ ...only, text }) : { id, text, columns: own };
  };
  return {
    periods: [...periods, range],
    groups: [
      ...members.map(({ hostCode, name }, period) => makeGroup(hostCode, name, period)),
      makeGroup("total", "Total", periods.length),
    ],
  };
}
