import { isObject, toList, toObject } from "../../shared/core/json.ts";
import { readText, readTextOrNumber } from "../../shared/core/readers.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";

type Props = {
  /** The names and colours of the series, if the server sends a legend. */
  trellisLegend: unknown;
  /** The charts with their series, for servers that send no legend. */
  trellisMatrix: unknown;
};

/** One legend for all charts. */
export function TrellisLegend({ trellisLegend, trellisMatrix }: Props) {
  const texts = useEmbeddedTexts();
  const entries = readLegendEntries(trellisLegend);
  const shownEntries = entries.length > 0 ? entries : readSeriesOfCharts(trellisMatrix);
  return (
    <ul className="trellis-shared-legend legend-list" aria-label={texts.LEGEND}>
      {shownEntries.map(({ name, color }) => (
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

/**
 * Leaves out duplicates. Two series may have the same name if they show one measure for two dates, but then
 * their colours differ.
 */
function readLegendEntries(series: unknown): readonly Entry[] {
  const entries = toList(series)
    .map(toObject)
    .flatMap((one) => {
      const name = readTextOrNumber(one.name);
      const color = readText(one.color) ?? "";
      return name ? [[`${name} ${color}`, { name, color }] as const] : [];
    });
  return [...new Map(entries).values()];
}

function readSeriesOfCharts(matrix: unknown): readonly Entry[] {
  const charts = toList(matrix).flat().filter(isObject);
  return readLegendEntries(charts.flatMap(({ series }) => series));
}
