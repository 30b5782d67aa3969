import { type JsonObject, toObject } from "../../shared/core/json.ts";
import { readMoment } from "../../shared/core/readers.ts";

/**
 * What the client knows of one widget and the server does not. Every request of the dashboard
 * carries all of it, as the server keeps nothing between two requests.
 */
export interface WidgetParameter {
  readonly id: number;
  readonly downLevels?: readonly DownLevel[] | undefined;
  readonly sort?: Sort | undefined;
  /** The form in which the user wants to see the widget. */
  readonly mode?: "chart" | "grid" | undefined;
  readonly customVisualizationOptions?: JsonObject | undefined;
  /** The dates that the widget shows, and those it compares them with. */
  readonly thisDateRange?: DateSpan | undefined;
  readonly lastDateRange?: DateSpan | undefined;
  /** Its date setups, where the server does not take them as steps. */
  readonly dateSetups?: readonly JsonObject[] | undefined;
  /** Which of its measures the widget shows, where the server only hides them. */
  readonly viewerMeasures?:
    | readonly { readonly id: number; readonly isVisible: boolean }[]
    | undefined;
  /** Explore mode: the name of the dashboard's equivalent by which the widget converts its figures. */
  readonly appliedEquiv?: string | undefined;
  readonly gridPageSize?: number | undefined;
  /** The rows that stand open. Which of the two lists counts is the server's choice. */
  readonly expandedHostCodes?: readonly unknown[] | undefined;
  readonly expandedMembers?: readonly unknown[] | undefined;
  readonly rowStateActions?: { readonly [grouping: string]: readonly unknown[] } | undefined;
  readonly selectedMembersForDateRange?:
    | readonly { readonly hostCode: string }[]
    | null
    | undefined;
  /** The dates that are marked on its chart, for the server to compare. */
  readonly selectedDateRanges?:
    | readonly { readonly id: string; readonly startDate: string; readonly endDate: string }[]
    | null
    | undefined;
  /** The members that stay in view, by the key dimension that they belong to. */
  readonly searchedMembersByKeyDimension?:
    | { readonly [keyDimension: string]: readonly string[] }
    | undefined;
  /** The member to which the next answer is to lead. */
  readonly goToHostcode?: string | undefined;
  readonly goToKeyDimension?: unknown;
  /** The steps, or the filters, that were saved with the dashboard count no more. */
  readonly clearSavedDownlevels?: true | undefined;
  readonly clearSavedFilterSelections?: true | undefined;
}

/** Reads what was written of several widgets, as a list or by their ids. */
export function readParameters(given: unknown): readonly WidgetParameter[] {
  return Object.values(toObject(given)).filter(
    (entry): entry is WidgetParameter => typeof toObject(entry).id === "number",
  );
}

/** The first and the last day, as the server writes dates. */
interface DateSpan {
  readonly item1: string;
  readonly item2: string;
}

interface Sort {
  /** "ASCENDING" or "DESCENDING". */
  readonly item1: string;
  /** The column. */
  readonly item2: string;
  /** What the column is named by. */
  readonly item3?: string;
}

/** One step of a widget's drill path. The server replays them in order. */
export type DownLevel = JsonObject;

export type Values = Partial<Omit<WidgetParameter, "id">>;

/** What a request wants of a widget's parameters; undefined takes one away. */
export interface ParameterChange {
  readonly parameters?: Values;
  /** One more step of the drill path, or several that belong together. */
  readonly downLevel?: DownLevel | readonly DownLevel[] | undefined;
}

/** A change under way: it counts at once, and goes if the server refuses it. */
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
  /** From the oldest change that may still be taken back, in order. */
  #changes: readonly LoggedChange[] = [];
  readonly #modeOf: (widgetId: number) => string | undefined;
  /** Of the last step. */
  #time = 0;

  constructor(
    entries: Iterable<WidgetParameter> = [],
    modeOf: (widgetId: number) => string | undefined = () => undefined,
  ) {
    for (const entry of entries) this.#settled.set(entry.id, entry);
    const steps = this.toList().flatMap(({ downLevels = [] }) => downLevels);
    const times = steps.map((step) => readMoment(step.applyDownlevelTime)?.getTime() ?? 0);
    // The device's clock may have been set back since.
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

  /** Changes a widget's parameters until it is known whether the server follows. */
  begin(widgetId: number, { parameters = {}, downLevel = [] }: ParameterChange): PendingChange {
    const steps = [downLevel].flat().map((step) => this.#stamp(widgetId, step));
    return this.#log(widgetId, (entry) => {
      const changed = { ...entry, ...parameters };
      if (steps.length === 0) return changed;
      return { ...changed, downLevels: [...(changed.downLevels ?? []), ...steps] };
    });
  }

  /** Writes a widget's steps anew, those that are still to be settled among them. */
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

  /** In the order of their widgets' ids, as requests carry them. */
  toList(): readonly WidgetParameter[] {
    const ids = new Set([
      ...this.#settled.keys(),
      ...this.#changes.map(({ widgetId }) => widgetId),
    ]);
    return [...ids].sort((one, other) => one - other).map((id) => this.#entryOf(id));
  }

  /** The same without what is under way. */
  get settled(): readonly WidgetParameter[] {
    const changes = this.#changes.filter(({ isSettled }) => isSettled);
    return this.toList().map(({ id }) => this.#entryOf(id, changes));
  }

  #entryOf(widgetId: number, changes = this.#changes): WidgetParameter {
    return changes
      .filter((change) => change.widgetId === widgetId)
      .reduce((entry, { apply }) => apply(entry), this.#settled.get(widgetId) ?? { id: widgetId });
  }

  /** The oldest changes that stay need no log any more. */
  #fold(): void {
    const firstPending = this.#changes.findIndex(({ isSettled }) => !isSettled);
    const count = firstPending < 0 ? this.#changes.length : firstPending;
    for (const { widgetId, apply } of this.#changes.slice(0, count)) {
      this.#settled.set(widgetId, apply(this.#settled.get(widgetId) ?? { id: widgetId }));
    }
    this.#changes = this.#changes.slice(count);
  }

  /** Tells any two steps apart, and which was the later one. */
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
