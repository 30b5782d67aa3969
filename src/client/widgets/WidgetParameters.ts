import { type JsonObject, toObject } from "../../shared/core/json.ts";
import { readDateTime } from "../../shared/core/readers.ts";

/**
 * The user's changes to a widget. The server doesn't store them between two requests, so each request of the
 * dashboard sends all of them.
 */
export interface WidgetParameter {
  readonly id: number;
  readonly downLevels?: readonly DownLevel[] | undefined;
  readonly sort?: Sort | undefined;
  readonly mode?: "chart" | "grid" | undefined;
  readonly customVisualizationOptions?: JsonObject | undefined;
  /** The dates that the widget shows, and the dates with which it compares them. */
  readonly thisDateRange?: DateSpan | undefined;
  readonly lastDateRange?: DateSpan | undefined;
  /** Only for servers that don't accept date setups as steps. */
  readonly dateSetups?: readonly JsonObject[] | undefined;
  /** Which measures are visible, for servers that can only hide them. */
  readonly viewerMeasures?:
    | readonly { readonly id: number; readonly isVisible: boolean }[]
    | undefined;
  /** In explore mode: the name of the dashboard's equivalent by which the figures are converted. */
  readonly appliedEquiv?: string | undefined;
  readonly gridPageSize?: number | undefined;
  /** The expanded rows. The server decides which of the two lists it uses. */
  readonly expandedHostCodes?: readonly unknown[] | undefined;
  readonly expandedMembers?: readonly unknown[] | undefined;
  readonly rowStateActions?: { readonly [grouping: string]: readonly unknown[] } | undefined;
  readonly selectedMembersForDateRange?:
    | readonly { readonly hostCode: string }[]
    | null
    | undefined;
  /** The dates that are marked on the chart, which the server compares. */
  readonly selectedDateRanges?:
    | readonly { readonly id: string; readonly startDate: string; readonly endDate: string }[]
    | null
    | undefined;
  /** The pinned members, by key and dimension. */
  readonly searchedMembersByKeyDimension?:
    | { readonly [keyDimension: string]: readonly string[] }
    | undefined;
  /** The member that the next answer should bring into view. */
  readonly goToHostcode?: string | undefined;
  readonly goToKeyDimension?: unknown;
  /** Ignores the steps or filters that were saved with the dashboard. */
  readonly clearSavedDownlevels?: true | undefined;
  readonly clearSavedFilterSelections?: true | undefined;
}

/** Reads the parameters of several widgets, from a list or an object. */
export function readParameters(given: unknown): readonly WidgetParameter[] {
  return Object.values(toObject(given)).filter(
    (entry): entry is WidgetParameter => typeof toObject(entry).id === "number",
  );
}

/** The first and the last day, in the server's date format. */
interface DateSpan {
  readonly item1: string;
  readonly item2: string;
}

interface Sort {
  /** "ASCENDING" or "DESCENDING". */
  readonly item1: string;
  /** The name of the column. */
  readonly item2: string;
  /** What the name is, such as "dataIndex". */
  readonly item3?: string;
}

/** A step of a widget's drill path. The server replays all steps in order. */
export type DownLevel = JsonObject;

export type ParameterValues = Partial<Omit<WidgetParameter, "id">>;

/** Changes to a widget's parameters. Undefined removes one. */
export interface ParameterChange {
  readonly parameters?: ParameterValues;
  /** The steps to add to the drill path. */
  readonly downLevel?: DownLevel | readonly DownLevel[] | undefined;
}

/** A change that applies at once, and is reverted if the server refuses it. */
export interface PendingChange {
  commit(): void;
  revert(): void;
}

interface RecordedChange {
  readonly widgetId: number;
  readonly apply: (entry: WidgetParameter) => WidgetParameter;
  isCommitted: boolean;
}

/** The parameters of all widgets of the open dashboard. */
export class WidgetParameters {
  readonly #committed = new Map<number, WidgetParameter>();
  /** The changes in order, from the oldest one that may still be reverted. */
  #changes: readonly RecordedChange[] = [];
  readonly #modeOf: (widgetId: number) => string | undefined;
  /** The time of the last step. */
  #time = 0;

  constructor(
    entries: Iterable<WidgetParameter> = [],
    modeOf: (widgetId: number) => string | undefined = () => undefined,
  ) {
    for (const entry of entries) this.#committed.set(entry.id, entry);
    const steps = this.toList().flatMap(({ downLevels = [] }) => downLevels);
    const times = steps.map((step) => readDateTime(step.applyDownlevelTime)?.getTime() ?? 0);
    // The device's clock may have been set back since, but new steps must be later.
    this.#time = Math.max(0, ...times);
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

  applyDownlevel(widgetId: number, downLevel: DownLevel): void {
    this.beginChange(widgetId, { downLevel }).commit();
  }

  /** Changes a widget's parameters. Call `settle` or `takeBack` when the server has answered. */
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

  /** Replaces steps of a widget, including those that are not settled yet. */
  rewriteSteps(
    widgetId: number,
    rewrite: (step: DownLevel) => readonly DownLevel[],
  ): PendingChange {
    return this.#recordChange(widgetId, (entry) => ({
      ...entry,
      downLevels: entry.downLevels?.flatMap(rewrite),
    }));
  }

  /** Writes all anew, with what is still to be settled. */
  rewrite(write: RecordedChange["apply"]): void {
    for (const { id } of this.toList()) this.#recordChange(id, write).commit();
  }

  #recordChange(widgetId: number, apply: RecordedChange["apply"]): PendingChange {
    const change: RecordedChange = { widgetId, apply, isCommitted: false };
    this.#changes = [...this.#changes, change];
    return {
      commit: () => {
        change.isCommitted = true;
        this.#mergeCommitted();
      },
      revert: () => {
        this.#changes = this.#changes.filter((other) => other !== change);
        this.#mergeCommitted();
      },
    };
  }

  /** Sorted by the ids of the widgets, as requests send them. */
  toList(): readonly WidgetParameter[] {
    const ids = new Set([
      ...this.#committed.keys(),
      ...this.#changes.map(({ widgetId }) => widgetId),
    ]);
    return [...ids].sort((one, other) => one - other).map((id) => this.#parametersOf(id));
  }

  /** Like `toList`, but without pending changes. */
  get committed(): readonly WidgetParameter[] {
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

  /** Merges the oldest changes that can no longer be reverted. */
  #mergeCommitted(): void {
    const firstPending = this.#changes.findIndex(({ isCommitted }) => !isCommitted);
    const count = firstPending < 0 ? this.#changes.length : firstPending;
    for (const { widgetId, apply } of this.#changes.slice(0, count)) {
      this.#committed.set(widgetId, apply(this.#committed.get(widgetId) ?? { id: widgetId }));
    }
    this.#changes = this.#changes.slice(count);
  }

  /** Unique and increasing, so that steps can be identified and sorted. */
  #nextTime(): string {
    this.#time = Math.max(Date.now(), this.#time + 1);
    return new Date(this.#time).toISOString();
  }

  #addTimestamp(widgetId: number, downLevel: DownLevel): DownLevel {
    const widgetMode = downLevel.isUplevel ? undefined : this.#modeOf(widgetId);
    return {
      ...downLevel,
      applyDownlevelTime: this.#nextTime(),
      ...(widgetMode && { widgetMode }),
    };
  }
}
