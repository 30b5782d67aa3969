import { type JsonObject, toObject } from "../../shared/core/json.ts";
import type { ChartView, ChartViewSettings } from "../host/hostPage.ts";
import { createChartView } from "../host/widgets.ts";
import type { Turns } from "./Turns.ts";

interface CellSettings extends Omit<ChartViewSettings, "height" | "chartData" | "className"> {
  readonly type: string;
  /** What the element leaves free. */
  readonly findRoom: () => number;
}

/** A chart of the page in a cell. The page gives it a height once, so another one takes a new chart. */
export class CellChart {
  readonly #settings: CellSettings;
  readonly #turns: Turns;
  #view: ChartView | undefined;
  #height = 0;
  /** It has had other data since it was first drawn, and can have more. */
  #isSettled = false;
  #config: JsonObject | undefined;
  #drawn: JsonObject | undefined;
  #cancel = () => {};

  constructor(settings: CellSettings, turns: Turns) {
    this.#settings = settings;
    this.#turns = turns;
  }

  show(config: JsonObject): void {
    if (config === this.#config) return;
    this.#config = config;
    this.fit();
  }

  /** Draws what is new, at the size that the cell has when its turn comes. */
  fit(): void {
    this.#cancel();
    this.#cancel = this.#turns.add(() => this.#draw());
  }

  destroy(): void {
    this.#cancel();
    this.#view?.destroy();
    this.#view = undefined;
  }

  #draw(): void {
    const config = this.#config;
    const height = this.#settings.findRoom();
    // It is out of sight, and will be told when it is not.
    if (!config || height <= 0) return;
    const isNew = config !== this.#drawn;
    const isKept = this.#view && height === this.#height && (!isNew || this.#isSettled);
    this.#isSettled ||= isNew && this.#view !== undefined;
    this.#height = height;
    this.#drawn = config;
    if (!isKept) this.#build(withHeight(config, height));
    else if (isNew) this.#view?.drawChart(withHeight(config, height));
    else this.#view?.updateLayout();
  }

  #build(config: JsonObject): void {
    const { type, findRoom: _, ...settings } = this.#settings;
    this.#view?.destroy();
    this.#view = createChartView(type, {
      ...settings,
      height: this.#height,
      className: "trellis-chart-body",
      chartData: config,
    });
    this.#view?.drawChart(config);
  }
}

/**
 * A copy, as the page may change what it draws, but not the record of the widget. The server may have
 * told the height of a chart that stands by itself.
 */
function withHeight(config: JsonObject, height: number): JsonObject {
  const copy = structuredClone(config);
  return { ...copy, chart: { ...toObject(copy.chart), height } };
}
