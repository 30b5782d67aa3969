import type { Position } from "./gestures.ts";
import type { ChartOptions, PlotBand } from "./options.ts";
import type { Range } from "./range.ts";
import type { Box, Shape } from "./shapes.ts";
import type { MeasureText } from "./text.ts";

/** What is switched off, by the place of its series: all of it, or single points. */
export type SwitchedOff = ReadonlyMap<number, "all" | ReadonlySet<number>>;

/** Everything that decides how a chart looks. */
export interface ChartInput {
  readonly options: ChartOptions;
  readonly width: number;
  readonly height: number;
  readonly measure: MeasureText;
  readonly locale?: string | undefined;
  readonly hidden?: SwitchedOff | undefined;
  /** The member to have in view: at first, and whenever another one is named. */
  readonly focus?: number | undefined;
}

/** Something that a tap can mean. */
export type Target =
  | {
      readonly kind: "point";
      readonly series: number;
      readonly index: number;
      readonly x: number;
      readonly y: number;
    }
  /** A name along an axis, by its member's place there. */
  | { readonly kind: "member"; readonly index: number; readonly x: number; readonly y: number }
  | { readonly kind: "band"; readonly band: PlotBand };

/** A chart with everything in its place, whatever kind of chart it is. */
export interface Scene {
  readonly shapes: readonly Shape[];
  /** What lies at this place, as the user sees it: the topmost thing there. */
  find(at: Position): Target | undefined;
  /** Takes up a drag that has come from one place to the other; none if it means nothing there. */
  startDrag?(from: Position, to: Position): SceneDrag | undefined;
  /** The same for two fingers on a trackpad, or a wheel, which begin by so much. */
  readonly startRolling?: ((by: Position) => SceneDrag | undefined) | undefined;
  /** Where a finger drags something even if it may scroll the page elsewhere. */
  readonly grip?: Box | undefined;
}

/** Each step of a drag gives what the chart shows from then on. */
export interface SceneDrag {
  move(to: Position): Scene;
  end(at: Position): DragResult;
  cancel(): Scene;
}

interface DragResult {
  readonly scene: Scene;
  readonly selected?: Selection;
}

/** The stretch of the main axis that was marked and, with a box, that of the value axis. */
export interface Selection extends Range {
  readonly across?: Range;
}

/** Works out a chart; of the one before, it keeps what the user scrolled to. Changes no options. */
export type Compose = (input: ChartInput, before?: Scene) => Scene;
