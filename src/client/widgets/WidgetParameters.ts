import { type JsonObject, toObject } from "../../shared/core/json.ts";
import { readDateTime } from "../../shared/core/readers.ts";

/**
 * What the user has changed in a widget. The server doesn't store it, so each request of the dashboard sends
 * it again, for all widgets.
 */
export interface WidgetParameter {
  readonly id: number;
  readonly downLevels?: readonly DownLevel[] | undefined;
  readonly sort?: Sort | undefined;
  readonly mode?: "chart" | "grid" | undefined;
  readonly customVisualizationOptions?: JsonObject | undefined;
  /** The dates that the widget shows, and the dates that it compares with them. */
  readonly thisDateRange?: DateSpan | undefined;
  readonly lastDateRange?: DateSpan | undefined;
  /** The user's date setups. Only for servers that don't accept these as drill steps. */
  readonly dateSetups?: readonly JsonObject[] | undefined;
  /** The measures that the user has shown or hidden. Only for servers that can't add other measures. */
  readonly viewerMeasures?:
    | readonly { readonly id: number; readonly isVisible: boolean }[]
    | undefined;
  /** In explore mode: the prices by which the figures are calculated, such as "2023". */
  readonly appliedEquiv?: string | undefined;
  readonly gridPageSize?: number | undefined;
  /** The expanded rows, in two formats. The server decides which one it reads. */
  readonly expandedHostCodes?: readonly unknown[] | undefined;
  readonly expandedMembers?: readonly unknown[] | undefined;
  readonly rowStateActions?: { readonly [grouping: string]: readonly unknown[] } | undefined;
  readonly selectedMembersForDateRange?:
    | readonly { readonly hostCode: string }[]
    | null
    | undefined;
  /** The ranges of dates that the user has marked on the chart to compare them. */
  readonly selectedDateRanges?:
    | readonly { readonly id: string; readonly startDate: string; readonly endDate: string }[]
    | null
    | undefined;
  /** The host codes of pinned members, for each key and dimension by which the widget was grouped. */
  readonly searchedMembersByKeyDimension?:
    | { readonly [keyDimension: string]: readonly string[] }
    | undefined;
  /** The member to which the chart or grid should scroll after the next answer. */
  readonly goToHostcode?: string | undefined;
  readonly goToKeyDimension?: unknown;
  /**
   * Whether the server should ignore the steps that were saved with the dashboard. The next field says the
   * same about filters.
   */
  readonly clearSavedDownlevels?: true | undefined;
  readonly clearSavedFilterSelections?: true | undefined;
}

/** Reads the parameters of several widgets from a list, or from an object that has them as values. */
export function readWidgetParameters(data: unknown): readonly WidgetParameter[] {
  return Object.values(toObject(data)).filter(
    (entry): entry is WidgetParameter => typeof toObject(entry).id === "number",
  );
}

/** The first and the last day, such as "2026-03-01T00:00:00". */
interface DateSpan {
  readonly item1: string;
  readonly item2: string;
}

interface Sort {
  readonly item1: string;
  /**
   * Identifies the column by which the rows are sorted. `item3` says which field of the column has this
   * value.
   */
  readonly item2: string;
  /** The field of the column that has the value of `item2`, such as "dataIndex". */
  readonly item3?: string;
}

/** A step of a widget's drill path. The server repeats all steps in their order. */
export type DownLevel = JsonObject;

export type ParameterValues = Partial<Omit<WidgetParameter, "id">>;

/** Changes to the parameters of one widget. An undefined value removes the parameter. */
export interface ParameterChange {
  readonly parameters?: ParameterValues;
  /** Steps to add to the end of the drill path. */
  readonly downLevel?: DownLevel | readonly DownLevel[] | undefined;
}

/**
 * A change that already applies, but may still be refused by the server. Call one of the methods when the
 * server has answered.
 */
export interface PendingChange {
  commit(): void;
  revert(): void;
}

interface RecordedChange {
  readonly widgetId: number;
  readonly apply: (entry: WidgetParameter) => WidgetParameter;
  isCommitted: boolean;
}

/** What the user has changed in the widgets of the open dashboard. */
export class WidgetParameters {
  readonly #committed = new Map<number, WidgetParameter>();
  /** The oldest change that the server may still refuse, and all changes after it. */
  #changes: readonly RecordedChange[] = [];
  readonly #modeOf: (widgetId: number) => string | undefined;
  /** The time of the last drill step, in milliseconds. */
  #lastStepTime = 0;

  constructor(
    entries: Iterable<WidgetParameter> = [],
    modeOf: (widgetId: number) => string | undefined = () => undefined,
  ) {
    for (const entry of entries) this.#committed.set(entry.id, entry);
    const steps = this.toList().flatMap(({ downLevels = [] }) => downLevels);
    const times = steps.map((step) => readDateTime(step.applyDownlevelTime)?.getTime() ?? 0);
    // Each step must be later than those before it, even if the device's clock was set back since.
    this.#lastStepTime = Math.max(0, ...times);
    this.#modeOf = modeOf;
  }

  getWidgetParameter<Name extends keyof ParameterValues>(
    widgetId: number,
    name: Name,
  ): ParameterValues[Name] {
    return this.#parametersOf(widgetId)[name];
  }

  updateWidgetParameter<Name extends keyof ParameterValues>(
    widgetId: number,
    name: Name,
    value: ParameterValues[Name],
  ): void {
    this.beginChange(widgetId, { parameters: { [name]: value } }).commit();
  }

  addDrillStep(widgetId: number, step: DownLevel): void {
    this.beginChange(widgetId, { downLevel: step }).commit();
  }

  beginChange(
    widgetId: number,
    { parameters = {}, downLevel = [] }: ParameterChange,
  ): PendingChange {
    const steps = [downLevel].flat().map((step) => this.#addTimestamp(widgetId, step));
    return this.#recordChange(widgetId, (entry) => {
      const changed = { ...entry, ...parameters };
      if (steps.length === 0) return changed;
      return { ...changed, downLevels: [...(changed.downLevels ?? []), ...steps] };
    });
  }

  /**
   * Replaces each drill step of a widget by the steps that `rewrite` returns. An empty list removes the step.
   */
  rewriteSteps(
    widgetId: number,
    rewrite: (step: DownLevel) => readonly DownLevel[],
  ): PendingChange {
    return this.#recordChange(widgetId, (entry) => ({
      ...entry,
      downLevels: entry.downLevels?.flatMap(rewrite),
    }));
  }

  /** Changes the parameters of all widgets, including those that the server has not confirmed yet. */
  changeAllWidgets(change: RecordedChange["apply"]): void {
    for (const { id } of this.toList()) this.#recordChange(id, change).commit();
  }

  #recordChange(widgetId: number, apply: RecordedChange["apply"]): PendingChange {
    const change: RecordedChange = { widgetId, apply, isCommitted: false };
    this.#changes = [...this.#changes, change];
    return {
      commit: () => {
        change.isCommitted = true;
        this.#mergeCommittedChanges();
      },
      revert: () => {
        this.#changes = this.#changes.filter((other) => other !== change);
        this.#mergeCommittedChanges();
      },
    };
  }

  /** Sorted by the ids of the widgets, which is the order in requests. */
  toList(): readonly WidgetParameter[] {
    const ids = new Set([
      ...this.#committed.keys(),
      ...this.#changes.map(({ widgetId }) => widgetId),
    ]);
    return [...ids].sort((one, other) => one - other).map((id) => this.#parametersOf(id));
  }

  /** The parameters of all widgets, without the changes that the server has not confirmed yet. */
  get committedParameters(): readonly WidgetParameter[] {
    const changes = this.#changes.filter(({ isCommitted }) => isCommitted);
    return this.toList().map(({ id }) => this.#parametersOf(id, changes));
  }

  #parametersOf(widgetId: number, changes = this.#changes): WidgetParameter {
    return changes
      .filter((change) => change.widgetId === widgetId)
      .reduce(
        (entry, { apply }) => apply(entry),
        this.#committed.get(widgetId) ?? { id: widgetId },
      );
  }

  /** Merges the oldest changes into `#committed`, up to the first one that the server may still refuse. */
  #mergeCommittedChanges(): void {
    const firstPending = this.#changes.findIndex(({ isCommitted }) => !isCommitted);
    const count = firstPending < 0 ? this.#changes.length : firstPending;
    for (const { widgetId, apply } of this.#changes.slice(0, count)) {
      this.#committed.set(widgetId, apply(this.#committed.get(widgetId) ?? { id: widgetId }));
    }
    this.#changes = this.#changes.slice(count);
  }

  /** Unique and increasing, because steps are identified and sorted by their time. */
  #createStepTime(): string {
    this.#lastStepTime = Math.max(Date.now(), this.#lastStepTime + 1);
    return new Date(this.#lastStepTime).toISOString();
  }

  #addTimestamp(widgetId: number, downLevel: DownLevel): DownLevel {
    const widgetMode = downLevel.isUplevel ? undefined : this.#modeOf(widgetId);
    return {
      ...downLevel,
      applyDownlevelTime: this.#createStepTime(),
      ...(widgetMode && { widgetMode }),
    };
  }
}
