import type { Position } from "./gestures.ts";
import type { ChartOptions, PlotBand } from "./options.ts";
import type { Range } from "./range.ts";
import type { Box, Shape } from "./shapes.ts";
import type { MeasureText } from "./text.ts";

/** What the user has hidden, by the index of the series: the whole series, or points by their indexes. */
export type HiddenPoints = ReadonlyMap<number, "all" | ReadonlySet<number>>;

export interface ChartInput {
  readonly options: ChartOptions;
  readonly width: number;
  readonly height: number;
  readonly measure: MeasureText;
  readonly locale?: string | undefined;
  readonly hidden?: HiddenPoints | undefined;
  /** The index of the member to show. The chart scrolls to it at first, and whenever it changes. */
  readonly focus?: number | undefined;
}

/** What a tap can select. */
export type Target =
  | {
      readonly kind: "point";
      readonly series: number;
      readonly index: number;
      readonly x: number;
      readonly y: number;
    }
  /** The name of a member at its axis. `index` is that of the member. */
  | { readonly kind: "member"; readonly index: number; readonly x: number; readonly y: number }
  | { readonly kind: "band"; readonly band: PlotBand };

/** A chart that is ready to be drawn. All types of charts have this interface. */
export interface Scene {
  readonly shapes: readonly Shape[];
  /** Returns what the user sees at this position. */
  find(at: Position): Target | undefined;
  /**
   * Starts a drag that has moved from one position to another. Returns undefined if it has no effect there.
   */
  startDrag?(from: Position, to: Position): SceneDrag | undefined;
  /** Starts a drag with a wheel or a trackpad. `by` is the first movement. */
  readonly startWheelDrag?: ((by: Position) => SceneDrag | undefined) | undefined;
  /** The area of an upright scrollbar. A drag there never scrolls the page. */
  readonly scrollbarArea?: Box | undefined;
}

/** Each method returns what the chart shows from now on. */
export interface SceneDrag {
  move(to: Position): Scene;
  end(at: Position): DragResult;
  cancel(): Scene;
}

interface DragResult {
  readonly scene: Scene;
  readonly selected?: Selection;
}

/**
 * The selected range of the main axis. If the user has selected a box, `across` is its range on the value
 * axis.
 */
export interface Selection extends Range {
  readonly across?: Range;
}

/** Composes a chart. The scroll position of the previous scene is kept. The options are never changed. */
export type ComposeChart = (input: ChartInput, before?: Scene) => Scene;
