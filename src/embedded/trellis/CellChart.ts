import { type JsonObject, toObject } from "../../shared/core/json.ts";
import type { ChartView, ChartViewSettings } from "../host/hostPage.ts";
import { createChartView } from "../host/widgets.ts";
import type { TaskQueue } from "./TaskQueue.ts";

interface CellSettings extends Omit<ChartViewSettings, "height" | "chartData" | "className"> {
  readonly type: string;
  /** Returns the height that is available for the chart, in pixels. */
  readonly measureHeight: () => number;
}

/**
 * A chart that the host page draws in a cell. The page can't change its height later, so another height needs
 * a new chart.
 */
export class CellChart {
  readonly #settings: CellSettings;
  readonly #taskQueue: TaskQueue;
  #pageChart: ChartView | undefined;
  #height = 0;
  /**
   * Whether the page's chart can show new data. When its data changes for the first time, the chart must be
   * created again instead.
   */
  #canDrawNewData = false;
  #config: JsonObject | undefined;
  #drawnConfig: JsonObject | undefined;
  #cancelDraw = () => {};

  constructor(settings: CellSettings, taskQueue: TaskQueue) {
    this.#settings = settings;
    this.#taskQueue = taskQueue;
  }

  showData(config: JsonObject): void {
    if (config === this.#config) return;
    this.#config = config;
    this.scheduleDraw();
  }

  /** Draws the chart with its current data and size as soon as the task queue has time. */
  scheduleDraw(): void {
    this.#cancelDraw();
    this.#cancelDraw = this.#taskQueue.add(() => this.#draw());
  }

  destroy(): void {
    this.#cancelDraw();
    this.#pageChart?.destroy();
    this.#pageChart = undefined;
  }

  #draw(): void {
    const config = this.#config;
    const height = this.#settings.measureHeight();
    // The cell is hidden. `scheduleDraw` is called again when it becomes visible.
    if (!config || height <= 0) return;
    const isNew = config !== this.#drawnConfig;
    const isKept = this.#pageChart && height === this.#height && (!isNew || this.#canDrawNewData);
    this.#canDrawNewData ||= isNew && this.#pageChart !== undefined;
    this.#height = height;
    this.#drawnConfig = config;
    if (!isKept) this.#createPageChart(withHeight(config, height));
    else if (isNew) this.#pageChart?.drawChart(withHeight(config, height));
    else this.#pageChart?.updateLayout();
  }

  #createPageChart(config: JsonObject): void {
    const { type, measureHeight: _, ...settings } = this.#settings;
    this.#pageChart?.destroy();
    this.#pageChart = createChartView(type, {
      ...settings,
      height: this.#height,
      className: "trellis-chart-body",
      chartData: config,
    });
    this.#pageChart?.drawChart(config);
  }
}

/**
 * Returns a copy with the height of the cell, because the server may have sent the height of a chart outside
 * of a trellis. The page may modify the copy, but not the original.
 */
function withHeight(config: JsonObject, height: number): JsonObject {
  const copy = structuredClone(config);
  return { ...copy, chart: { ...toObject(copy.chart), height } };
}
