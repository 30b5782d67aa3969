import type { Position } from "./gestures.ts";
import type { ChartOptions, PlotBand } from "./options.ts";
import type { Range } from "./range.ts";
import type { Box, Shape } from "./shapes.ts";
import type { MeasureText } from "./text.ts";

/** The hidden points by the index of their series: "all", or the indexes of single points. */
export type HiddenPoints = ReadonlyMap<number, "all" | ReadonlySet<number>>;

export interface ChartInput {
  readonly options: ChartOptions;
  readonly width: number;
  readonly height: number;
  readonly measure: MeasureText;
  readonly locale?: string | undefined;
  readonly hidden?: HiddenPoints | undefined;
  /**
   * The index of a member that must be visible. The chart scrolls to this member at first, and whenever the
   * index changes.
   */
  readonly focus?: number | undefined;
}

/** What a tap can select. */
export type TapTarget =
  | {
      readonly kind: "point";
      readonly series: number;
      readonly index: number;
      readonly x: number;
      readonly y: number;
    }
  /** The name of a member at the main axis. `index` is the index of the member. */
  | { readonly kind: "member"; readonly index: number; readonly x: number; readonly y: number }
  | { readonly kind: "band"; readonly band: PlotBand };

/** A chart that is ready to be drawn. All types of charts have this interface. */
export interface Scene {
  readonly shapes: readonly Shape[];
  /** Returns what a tap at this position selects. */
  findTarget(at: Position): TapTarget | undefined;
  /**
   * Called when a finger has moved from one position to another. Returns undefined if a drag has no effect
   * there.
   */
  startDrag?(from: Position, to: Position): SceneDrag | undefined;
  /** Called for a wheel or a trackpad. `by` is the first movement. */
  readonly startWheelDrag?: ((by: Position) => SceneDrag | undefined) | undefined;
  /** The area of a vertical scrollbar. A drag there never scrolls the page. */
  readonly scrollbarArea?: Box | undefined;
}

/** A drag that changes the chart. Each method returns the scene that is shown next. */
export interface SceneDrag {
  move(to: Position): Scene;
  end(at: Position): DragResult;
  cancel(): Scene;
}

interface DragResult {
  readonly scene: Scene;
  readonly selected?: ChartSelection;
}

/**
 * The selected range of the main axis. If the user has selected a box, `across` is its range on the value
 * axis.
 */
export interface ChartSelection extends Range {
  readonly across?: Range;
}

/**
 * Turns options into a scene, without changing them. If there is a previous scene, its scroll position is
 * kept.
 */
export type ComposeChart = (input: ChartInput, before?: Scene) => Scene;
