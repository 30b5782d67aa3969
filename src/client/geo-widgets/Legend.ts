import { readPlainColor } from "../../shared/charts/readOptions.ts";
import type { JsonObject } from "../../shared/core/json.ts";
import {
  type Reader,
  readAmount,
  readFlag,
  readList,
  readObject,
  readText,
} from "../../shared/core/readers.ts";

/** One entry of a key: what a colour or a size stands for. */
export interface LegendBucket {
  readonly shape?: string;
  readonly color?: string;
  /** Width and height of the symbol, in pixels. */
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

/** What the figures on one layer of a map look like. */
export interface LegendLayer {
  readonly layerType?: string;
  readonly layerIndex?: number;
  readonly name?: string;
  readonly tooltip?: string;
  readonly keys?: readonly LegendKey[];
}

const readLayer: Reader<LegendLayer> = readObject<LegendLayer>({
  layerType: readText,
  layerIndex: readAmount,
  name: readText,
  tooltip: readText,
  keys: readList(
    readObject<LegendKey>({
      editable: readFlag,
      styleType: readText,
      name: readText,
      type: readText,
      buckets: readList(
        readObject<LegendBucket>({
          shape: readText,
          color: readPlainColor,
          size: readAmount,
          label: readText,
          tooltip: readText,
        }),
      ),
    }),
  ),
});

/** The areas come first, then the markers upon them. A single layer needs no list. */
export function readLegend({ polygonLegend, markerLegends }: JsonObject): readonly LegendLayer[] {
  return readList(readLayer)([polygonLegend, markerLegends].flat()) ?? [];
}
