import type { TrellisSettings } from "./readTrellisSettings.ts";

/** In pixels. */
const BORDER = 2;
const LEGEND = 28;
const GAP = 2;

interface GridTemplate {
  readonly columns: string;
  readonly rows: string;
  /**
   * The rows would be too high by this number of pixels, because their percentages don't include the gaps.
   */
  readonly excessHeight: number;
}

/**
 * Returns a grid with equal rows and columns for the charts, and with room for the shared labels and the
 * legend.
 */
export function createGridTemplate(settings: TrellisSettings): GridTemplate {
  const { rows, columns, hasSharedLabels, hasSharedLegend, hasBorder } = settings;
  const share = Number((100 / rows).toFixed(3));
  const legend = hasSharedLegend ? LEGEND : 0;
  const offset = (hasBorder ? BORDER : 0) + Math.round(legend / rows);
  const height = `calc(${share}% - ${offset}px)`;
  const gaps = GAP * (rows - 1 + (hasSharedLegend ? 1 : 0));
  return {
    columns: `${hasSharedLabels ? "min-content " : ""}repeat(${columns}, 1fr)`,
    rows: `repeat(${rows}, minmax(${height}, ${height}))${hasSharedLegend ? " min-content" : ""}`,
    excessHeight: Math.max(0, gaps + legend - offset * rows),
  };
}
