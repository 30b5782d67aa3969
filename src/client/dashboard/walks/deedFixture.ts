import type { App } from "../../app/App.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Dashboard } from "../Dashboard.ts";
import type { openSample } from "../dashboardFixture.ts";

export type Visit = Awaited<ReturnType<typeof openSample>>;

/**
 * Something that the user chooses. It consists of texts, so that it can be repeated when the dashboard has
 * been opened again.
 */
export interface Deed {
  readonly kind: string;
  /** The title of a filter or widget. */
  readonly of: string;
  /** What is chosen, such as the code of a member, the names of several, or a date. */
  readonly choice: string;
}

export type Aim = Omit<Deed, "kind">;

export interface Kind {
  /** Returns everything of this kind that the user can choose at the moment. */
  readonly offer: (dashboard: Dashboard, app: App) => readonly Aim[];
  readonly act: (visit: Visit, aim: Aim) => unknown;
  /** Whether the new choice replaces the earlier one. */
  readonly replaces?: (earlier: Deed, aim: Aim) => boolean;
  /** Whether the new choice only reverts the earlier one. `later` are the choices between the two. */
  readonly undoes?: (earlier: Deed, aim: Aim, later: readonly Deed[]) => boolean;
}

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
