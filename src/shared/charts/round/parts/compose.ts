import type { Position } from "../../gestures.ts";
import { composeMessage } from "../../message.ts";
import type { ChartInput, Scene } from "../../scene.ts";
import type { Shape } from "../../shapes.ts";
import { drawFunnel } from "./funnel.ts";
import { drawPie } from "./pie.ts";
import { type Part, readParts } from "./read.ts";

export const partsTypes: readonly string[] = ["pie", "funnel"];

export interface PartsDrawing {
  readonly shapes: readonly Shape[];
  find(at: Position): Part | undefined;
}

/** Draws the points of the first series as parts of a whole. */
export function composeParts(input: ChartInput): Scene {
  const draw = input.options.series?.[0]?.type === "funnel" ? drawFunnel : drawPie;
  const parts = readParts(input);
  const message = parts.length === 0 ? composeMessage(input) : undefined;
  if (message) return message;
  const { shapes, find } = draw(input, parts);
  return {
    shapes,
    find: (at) => {
      const part = find(at);
      return part && { kind: "point", series: 0, index: part.index, ...at };
    },
  };
}
