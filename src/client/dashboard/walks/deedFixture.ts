import type { App } from "../../app/App.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Dashboard } from "../Dashboard.ts";
import type { openSample } from "../dashboardFixture.ts";

export type Visit = Awaited<ReturnType<typeof openSample>>;

/** What somebody chooses, in words that mean the same whenever the dashboard is open. */
export interface Deed {
  readonly kind: string;
  /** The title of a filter or widget. */
  readonly of: string;
  /** The code of a member, names of members, a date, or what else there is to choose from. */
  readonly choice: string;
}

export type Aim = Omit<Deed, "kind">;

export interface Kind {
  /** All that can be chosen just now. */
  readonly offer: (dashboard: Dashboard, app: App) => readonly Aim[];
  readonly act: (visit: Visit, aim: Aim) => unknown;
  /** Whether it takes the place of what was chosen before. */
  readonly replaces?: (earlier: Deed, aim: Aim) => boolean;
  /** Whether it takes that back, and no more. `later` are those in between. */
  readonly undoes?: (earlier: Deed, aim: Aim, later: readonly Deed[]) => boolean;
}

/** For what a step can't do without. */
export function found<T>(value: T | undefined | null, what: string): T {
  if (value === undefined || value === null) throw new Error(`There is no ${what}.`);
  return value;
}

export function currentOf({ app }: Pick<Visit, "app">): Dashboard {
  return found(app.dashboards.current, "open dashboard");
}

export function widgetOf({ widgets }: Dashboard, { of }: Aim): Widget {
  const widget = widgets.find(({ title }) => title === of);
  return found(widget, of);
}

export const listLoaded = ({ widgets }: Dashboard) =>
  widgets.filter(({ isLoaded, chart, grid, swapGrid }) => isLoaded && (chart ?? grid ?? swapGrid));

export const isAgain =
  (kind: string) =>
  (earlier: Deed, { of }: Aim) =>
    earlier.kind === kind && earlier.of === of;
