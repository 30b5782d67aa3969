import { type JsonObject, toObject } from "../../shared/core/json.ts";
import { readMoment } from "../../shared/core/readers.ts";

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

export type Values = Partial<Omit<WidgetParameter, "id">>;

/** Changes to a widget's parameters. Undefined removes one. */
export interface ParameterChange {
  readonly parameters?: Values;
  /** The steps to add to the drill path. */
  readonly downLevel?: DownLevel | readonly DownLevel[] | undefined;
}

/** A change that applies at once, and is reverted if the server refuses it. */
export interface PendingChange {
  settle(): void;
  takeBack(): void;
}

interface LoggedChange {
  readonly widgetId: number;
  readonly apply: (entry: WidgetParameter) => WidgetParameter;
  isSettled: boolean;
}

/** The parameters of all widgets of the open dashboard. */
export class WidgetParameters {
  readonly #settled = new Map<number, WidgetParameter>();
  /** The changes in order, from the oldest one that may still be reverted. */
  #changes: readonly LoggedChange[] = [];
  readonly #modeOf: (widgetId: number) => string | undefined;
  /** The time of the last step. */
  #time = 0;

  constructor(
    entries: Iterable<WidgetParameter> = [],
    modeOf: (widgetId: number) => string | undefined = () => undefined,
  ) {
    for (const entry of entries) this.#settled.set(entry.id, entry);
    const steps = this.toList().flatMap(({ downLevels = [] }) => downLevels);
    const times = steps.map((step) => readMoment(step.applyDownlevelTime)?.getTime() ?? 0);
    // The device's clock may have been set back since, but new steps must be later.
    this.#time = Math.max(0, ...times);
    this.#modeOf = modeOf;
  }

  getWidgetParameter<Name extends keyof Values>(widgetId: number, name: Name): Values[Name] {
    return this.#entryOf(widgetId)[name];
  }

  updateWidgetParameter<Name extends keyof Values>(
    widgetId: number,
    name: Name,
    value: Values[Name],
  ): void {
    this.begin(widgetId, { parameters: { [name]: value } }).settle();
  }

  applyDownlevel(widgetId: number, downLevel: DownLevel): void {
    this.begin(widgetId, { downLevel }).settle();
  }

  /** Changes a widget's parameters. Call `settle` or `takeBack` when the server has answered. */
  begin(widgetId: number, { parameters = {}, downLevel = [] }: ParameterChange): PendingChange {
    const steps = [downLevel].flat().map((step) => this.#stamp(widgetId, step));
    return this.#log(widgetId, (entry) => {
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
    return this.#log(widgetId, (entry) => ({
      ...entry,
      downLevels: entry.downLevels?.flatMap(rewrite),
    }));
  }

  /** Writes all anew, with what is still to be settled. */
  rewrite(write: LoggedChange["apply"]): void {
    for (const { id } of this.toList()) this.#log(id, write).settle();
  }

  #log(widgetId: number, apply: LoggedChange["apply"]): PendingChange {
    const change: LoggedChange = { widgetId, apply, isSettled: false };
    this.#changes = [...this.#changes, change];
    return {
      settle: () => {
        change.isSettled = true;
        this.#fold();
      },
      takeBack: () => {
        this.#changes = this.#changes.filter((other) => other !== change);
        this.#fold();
      },
    };
  }

  /** Sorted by the ids of the widgets, as requests send them. */
  toList(): readonly WidgetParameter[] {
    const ids = new Set([
      ...this.#settled.keys(),
      ...this.#changes.map(({ widgetId }) => widgetId),
    ]);
    return [...ids].sort((one, other) => one - other).map((id) => this.#entryOf(id));
  }

  /** Like `toList`, but without pending changes. */
  get settled(): readonly WidgetParameter[] {
    const changes = this.#changes.filter(({ isSettled }) => isSettled);
    return this.toList().map(({ id }) => this.#entryOf(id, changes));
  }

  #entryOf(widgetId: number, changes = this.#changes): WidgetParameter {
    return changes
      .filter((change) => change.widgetId === widgetId)
      .reduce((entry, { apply }) => apply(entry), this.#settled.get(widgetId) ?? { id: widgetId });
  }

  /** Merges the oldest changes that can no longer be reverted. */
  #fold(): void {
    const firstPending = this.#changes.findIndex(({ isSettled }) => !isSettled);
    const count = firstPending < 0 ? this.#changes.length : firstPending;
    for (const { widgetId, apply } of this.#changes.slice(0, count)) {
      this.#settled.set(widgetId, apply(this.#settled.get(widgetId) ?? { id: widgetId }));
    }
    this.#changes = this.#changes.slice(count);
  }

  /** Unique and increasing, so that steps can be identified and sorted. */
  #nextTime(): string {
    this.#time = Math.max(Date.now(), this.#time + 1);
    return new Date(this.#time).toISOString();
  }

  #stamp(widgetId: number, downLevel: DownLevel): DownLevel {
    const widgetMode = downLevel.isUplevel ? undefined : this.#modeOf(widgetId);
    return {
      ...downLevel,
      applyDownlevelTime: this.#nextTime(),
      ...(widgetMode && { widgetMode }),
    };
  }
}
