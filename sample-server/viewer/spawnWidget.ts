import { type DateRange, formatPeriod, splitRange, type TimeUnit } from "../company/calendar.ts";
import type { DataWidget } from "../widgets/definition.ts";
import { switchAnalysisType } from "../widgets/dialogs/analysisTypes.ts";
import { decodeHostCode } from "../widgets/drills/hostCodes.ts";
import { isDataWidget } from "../widgets/WidgetAnswer.ts";
import type { HandlerCall } from "./dataHandler.ts";

const UNITS: readonly TimeUnit[] = ["year", "quarter", "month", "week", "day"];

/** Adds a widget about the date or member that the user has chosen in another widget. */
export function spawnWidget({ dashboard, fields, company }: HandlerCall): unknown {
  const sourceId = Number(fields.sourceWidgetId);
  const source = dashboard.content.widgets.filter(isDataWidget).find(({ id }) => id === sourceId);
  if (!source) return { errorMessage: "This widget is not on the dashboard any more." };
  const { keyMemberName = "", newWidgetType = "comparative" } = fields;
  // Menus and double clicks send this field under different names.
  const startdate = fields.startdate ?? fields.startDate ?? "";
  // If two dates are compared, the first one counts.
  const dates = findPeriod(company.days, startdate.split(" vs. ")[0] ?? "");
  const subject = keyMemberName || startdate;
  const widget: DataWidget = {
    ...switchAnalysisType(source, { newWidgetType }),
    title: subject ? `${source.title}: ${subject}` : source.title,
    ...(dates && { dates }),
    ...(fields.shouldWidgetOpenInGridMode === "true" && { mode: "grid" }),
  };
  const { downLevels } = dashboard.changesOf(sourceId);
  const hostCode = decodeHostCode(fields.keyMemberHostCodes ?? "");
  const steps = hostCode ? [...downLevels, { hostCode }] : downLevels;
  const position = { x: Number(fields.x) || 0, y: Number(fields.y) || 0 };
  return dashboard.addWidget(widget, position, { downLevels: steps });
}

function findPeriod(days: DateRange, name: string): DateRange | undefined {
  return UNITS.flatMap((unit) =>
    splitRange(days, unit).filter((part) => formatPeriod(part, unit) === name),
  )[0];
}
