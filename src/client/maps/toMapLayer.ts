import L from "leaflet";
import { isObject } from "../../shared/core/json.ts";
import type { MapCorners, MapLayerConfig } from "./MapLayerConfig.ts";

/** A layer as the map draws it. It tells which of the server's layers it is. */
export interface MapLayer extends L.TileLayer.WMS {
  geoInfo: {
    readonly layerType: string | undefined;
    readonly layerIndex: number | undefined;
    readonly bbox?: MapCorners;
  };
}

/** Layers that name no map service can't be drawn, and are left out. */
export function toMapLayer(configs: readonly MapLayerConfig[]): readonly MapLayer[] {
  return configs.flatMap(({ geoInfo = {}, index, layerType }) => {
    const { bbox, parameterInfo = {}, wmsUrl } = geoInfo;
    if (!wmsUrl) return [];
    // Whatever stands here goes into the address: a list with commas, and an object has no form there.
    const parameters = Object.entries(parameterInfo).filter(
      ([, value]) => value !== null && !isObject(value),
    );
    const layer = L.tileLayer.wms(wmsUrl, {
      ...Object.fromEntries(parameters),
      // The map engine writes the map's own, and would take a name from the server for a system.
      crs: undefined,
      ...(layerType === "marker" && { pane: "markerPane" }),
    });
    const tag = { layerType, layerIndex: index, ...(bbox && { bbox }) };
    return [Object.assign(layer, { geoInfo: tag })];
  });
}

/** What all layers together cover, as far as they tell. */
export function boundsOf(layers: readonly MapLayer[]): L.LatLngBounds | undefined {
  const corners = layers.flatMap(({ geoInfo: { bbox } }): L.LatLngTuple[] =>
    bbox
      ? [
          [bbox[0], bbox[1]],
          [bbox[2], bbox[3]],
        ]
      : [],
  );
  return corners.length > 0 ? L.latLngBounds(corners) : undefined;
}
