import { composeTitleMessage } from "../../composeTitleMessage.ts";
import type { Position } from "../../gestures.ts";
import type { ChartInput, Scene } from "../../scene.ts";
import type { Shape } from "../../shapes.ts";
import { drawFunnel } from "./funnel.ts";
import { drawPie } from "./pie.ts";
import { type PieOrFunnelPart, readPieOrFunnelParts } from "./readPieOrFunnelParts.ts";

export const pieAndFunnelTypes: readonly string[] = ["pie", "funnel"];

export interface PieOrFunnelDrawing {
  readonly shapes: readonly Shape[];
  findPart(at: Position): PieOrFunnelPart | undefined;
}

/** Draws the points of the first series as slices of a pie, or as sections of a funnel. */
export function composePieOrFunnel(input: ChartInput): Scene {
  const draw = input.options.series?.[0]?.type === "funnel" ? drawFunnel : drawPie;
  const parts = readPieOrFunnelParts(input);
  const message = parts.length === 0 ? composeTitleMessage(input) : undefined;
  if (message) return message;
  const { shapes, findPart } = draw(input, parts);
  return {
    shapes,
    findTarget: (at) => {
      const part = findPart(at);
      return part && { kind: "point", series: 0, index: part.index, ...at };
    },
  };
}
