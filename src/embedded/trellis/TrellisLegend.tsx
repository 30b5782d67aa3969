import { isObject, toList, toObject } from "../../shared/core/json.ts";
import { readText, readWord } from "../../shared/core/readers.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";

type Props = {
  /** The series by name and colour. */
  trellisLegend: unknown;
  /** Whose series are named where the server sends no legend. */
  trellisMatrix: unknown;
};

/** Names the series of all charts at once. */
export function TrellisLegend({ trellisLegend, trellisMatrix }: Props) {
  const texts = useEmbeddedTexts();
  const entries = readEntries(trellisLegend);
  const own = entries.length > 0 ? entries : seriesOf(trellisMatrix);
  return (
    <ul className="trellis-shared-legend legend-list" aria-label={texts.LEGEND}>
      {own.map(({ name, color }) => (
        <li key={`${name} ${color}`} className="legend-menu-context-item">
          <span className="legendSymbolTrellis" style={{ background: color }} />
          {name}
        </li>
      ))}
    </ul>
  );
}

interface Entry {
  readonly name: string;
  readonly color: string;
}

/** A measure of two dates may be two series of one name, which their colours tell apart. */
function readEntries(series: unknown): readonly Entry[] {
  const entries = toList(series)
    .map(toObject)
    .flatMap((one) => {
      const name = readWord(one.name);
      const color = readText(one.color) ?? "";
      return name ? [[`${name} ${color}`, { name, color }] as const] : [];
    });
  return [...new Map(entries).values()];
}

function seriesOf(matrix: unknown): readonly Entry[] {
  const charts = toList(matrix).flat().filter(isObject);
  return readEntries(charts.flatMap(({ series }) => series));
}
