import { type ChartMember, createDrillFields, type TappedPoint } from "../chartMembers.ts";
import { getGaugePoint } from "./createGaugeOptions.ts";

/**
 * The server's description has lines such as "Sales: 5". In Spanish, a name may end with one of these words
 * instead of a colon.
 */
const FIELD_NAME_ENDS = ["Éste", "Último"];

function splitLine(line: string): { fieldName: string; fieldValue: string } {
  const colon = line.indexOf(":");
  if (colon >= 0) return { fieldName: line.slice(0, colon), fieldValue: line.slice(colon + 1) };
  const word = FIELD_NAME_ENDS.find((end) => line.includes(end));
  const end = word === undefined ? 0 : line.indexOf(word) + word.length;
  return { fieldName: line.slice(0, end), fieldValue: line.slice(end) };
}

/**
 * Returns the member of a gauge. Its figures are the name of the measure, then each line of the server's
 * description.
 */
export function getGaugeMember({ chart, widget, texts }: TappedPoint): ChartMember | undefined {
  const point = getGaugePoint(chart);
  if (!point) return undefined;
  const selected = (widget.memberList?.selectedMember ?? {}) as {
    readonly hostCode?: string;
    readonly name?: string;
  };
  // The gauge shows the widget's selected member, unless its point has the host code of another one.
  const isSelected = point.hostCode === undefined || point.hostCode === selected.hostCode;
  const { name = "", hostCode } = isSelected ? selected : point;
  const [measure = "", , ...lines] = (point.description ?? "").split(/<br ?\/?>/);
  return {
    name,
    hostCode,
    dataFields: [
      { fieldName: texts.MEASURE, fieldValue: measure },
      ...lines.filter((line) => line.trim() !== "").map(splitLine),
    ],
    ...createDrillFields(widget, []),
  };
}
