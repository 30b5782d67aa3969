/** What the client knows of one widget and the server does not: drills, sort, pages, expansion. */
export interface WidgetParameter {
  readonly id: number;
  [name: string]: unknown;
}

/** One step of a widget's drill path. The server replays them in order. */
export interface DownLevel {
  readonly [name: string]: unknown;
}

/** The widget parameters of the open dashboard. All of them travel with each of its requests. */
export class WidgetParameters {
  readonly #entries = new Map<number, WidgetParameter>();
  readonly #modeOf: (widgetId: number) => string | undefined;

  constructor(
    entries: Iterable<WidgetParameter> = [],
    modeOf: (widgetId: number) => string | undefined = () => undefined,
  ) {
    for (const entry of entries) this.#entries.set(entry.id, entry);
    this.#modeOf = modeOf;
  }

  getWidgetParameter<Value>(widgetId: number, name: string): Value | undefined {
    return this.#entries.get(widgetId)?.[name] as Value | undefined;
  }

  updateWidgetParameter(widgetId: number, name: string, value: unknown): void {
    this.#entryOf(widgetId)[name] = value;
  }

  deleteWidgetParameter(widgetId: number, name: string): void {
    delete this.#entries.get(widgetId)?.[name];
  }

  /** Adds a step and gives back how to take it away, for when the server refuses it. */
  applyDownlevel(widgetId: number, downLevel: DownLevel): () => void {
    const entry = this.#entryOf(widgetId);
    const widgetMode = downLevel.isUplevel ? undefined : this.#modeOf(widgetId);
    const applied = {
      ...downLevel,
      applyDownlevelTime: new Date().toISOString(),
      ...(widgetMode && { widgetMode }),
    };
    const steps = () => (entry.downLevels ?? []) as readonly DownLevel[];
    entry.downLevels = [...steps(), applied];
    return () => {
      entry.downLevels = steps().filter((step) => step !== applied);
    };
  }

  /** In the order of their widgets' ids, as requests carry them. */
  toList(): readonly WidgetParameter[] {
    return [...this.#entries.values()].sort((one, other) => one.id - other.id);
  }

  #entryOf(widgetId: number): WidgetParameter {
    const entry = this.#entries.get(widgetId) ?? { id: widgetId };
    this.#entries.set(widgetId, entry);
    return entry;
  }
}
