import { type ChartMember, describeDrill, type TappedPoint } from "../memberInfo.ts";
import { pointOf } from "./prepareGauge.ts";

/** Servers end the names of these lines with a word, not with a colon. */
const NAME_ENDS = ["Éste", "Último"];

function splitLine(line: string): { fieldName: string; fieldValue: string } {
  const colon = line.indexOf(":");
  if (colon >= 0) return { fieldName: line.slice(0, colon), fieldValue: line.slice(colon + 1) };
  const word = NAME_ENDS.find((end) => line.includes(end));
  const end = word === undefined ? 0 : line.indexOf(word) + word.length;
  return { fieldName: line.slice(0, end), fieldValue: line.slice(end) };
}

/** The figures behind a gauge: its measure, then each line of its description. */
export function describeGauge({ chart, widget, texts }: TappedPoint): ChartMember | undefined {
  const point = pointOf(chart);
  if (!point) return undefined;
  const selected = (widget.memberList?.selectedMember ?? {}) as {
    readonly hostCode?: string;
    readonly name?: string;
  };
  // Name and code are those of one member: of the widget's, unless the point has another.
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
    ...describeDrill(widget, []),
  };
}
