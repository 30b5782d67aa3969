import { readPlainColor } from "../../shared/charts/readOptions.ts";
import type { JsonObject } from "../../shared/core/json.ts";
import {
  type Reader,
  readBoolean,
  readList,
  readNumber,
  readObject,
  readText,
} from "../../shared/core/readers.ts";

/** An entry of the legend, which explains one colour or size. */
export interface LegendBucket {
  readonly shape?: string;
  readonly color?: string;
  /** The width and height of the icon, in pixels. */
  readonly size?: number;
  readonly label?: string;
  readonly tooltip?: string;
}

export interface LegendKey {
  readonly editable?: boolean;
  readonly styleType?: string;
  readonly name?: string;
  readonly type?: string;
  readonly buckets?: readonly LegendBucket[];
}

export interface LegendLayer {
  readonly layerType?: string;
  readonly layerIndex?: number;
  readonly name?: string;
  readonly tooltip?: string;
  readonly keys?: readonly LegendKey[];
}

const readLayer: Reader<LegendLayer> = readObject<LegendLayer>({
  layerType: readText,
  layerIndex: readNumber,
  name: readText,
  tooltip: readText,
  keys: readList(
    readObject<LegendKey>({
      editable: readBoolean,
      styleType: readText,
      name: readText,
      type: readText,
      buckets: readList(
        readObject<LegendBucket>({
          shape: readText,
          color: readPlainColor,
          size: readNumber,
          label: readText,
          tooltip: readText,
        }),
      ),
    }),
  ),
});

/**
 * Reads the legend of the areas, then those of the markers. If there is only one legend for markers, the
 * server may send it without a list.
 */
export function readLegend({ polygonLegend, markerLegends }: JsonObject): readonly LegendLayer[] {
  return readList(readLayer)([polygonLegend, markerLegends].flat()) ?? [];
}
