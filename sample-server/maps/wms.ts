import { STORE_POSITIONS } from "../company/storeLocations.ts";
import { type Call, type PublicRoutes, refuse } from "../routing.ts";
import { drawMap } from "./drawMap.ts";
import type { Box } from "./geometry.ts";
import { decodeSteps } from "./legendSteps.ts";

/** A map service (WMS), which returns an image of the area that a client requests. */
export const mapRoutes: PublicRoutes = { "maps/wms": answerMap };

const MAX_SIZE_PX = 2048;

function answerMap({ fields, state }: Call): Response {
  const box = readBox(fields.bbox, fields.version ?? "");
  const [width, height] = [Number(fields.width), Number(fields.height)];
  const isDrawable = [width, height].every((size) => size > 0 && size <= MAX_SIZE_PX);
  if (fields.request !== "GetMap" || !box || !isDrawable) {
    return refuse(400, "This is no area of a map.");
  }
  const layers = (fields.layers ?? "").split(",");
  const legendSteps = decodeSteps(fields.viewparams);
  return new Response(drawMap(state.company, layers, { box, width, height, legendSteps }), {
    headers: { "content-type": "image/svg+xml", "cache-control": "max-age=3600" },
  });
}

/**
 * Requests in version 1.3 contain the latitudes before the longitudes. In older versions, it is the other way
 * round.
 */
function readBox(text = "", version: string): Box | undefined {
  const numbers = text.split(",").map(Number);
  const [first = 0, second = 0, third = 0, fourth = 0] = numbers;
  if (numbers.length !== 4 || numbers.some(Number.isNaN)) return undefined;
  const box = version.startsWith("1.3")
    ? { west: second, south: first, east: fourth, north: third }
    : { west: first, south: second, east: third, north: fourth };
  return box.west < box.east && box.south < box.north ? box : undefined;
}

/** Describes the layers for clients, from bottom to top. */
export function describeMapLayers(baseUrl: string) {
  const latitudes = STORE_POSITIONS.map(({ latitude }) => latitude);
  const longitudes = STORE_POSITIONS.map(({ longitude }) => longitude);
  const bbox = [
    Math.min(...latitudes) - 1,
    Math.min(...longitudes) - 1,
    Math.max(...latitudes) + 1,
    Math.max(...longitudes) + 1,
  ];
  const names = ["regions", "roads", "stores"];
  return names.map((layers, index) => ({
    index,
    layerType: "polygon",
    keyDim: "",
    geoInfo: {
      wmsUrl: `${baseUrl}/maps/wms`,
      bbox,
      parameterInfo: {
        layers,
        format: "image/svg+xml",
        transparent: index > 0,
        version: "1.1.1",
        viewParameters: { dataTable: "stores", geoServerTable: layers },
      },
    },
  }));
}
