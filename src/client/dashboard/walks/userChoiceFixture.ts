import type { App } from "../../app/App.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Dashboard } from "../Dashboard.ts";
import type { openSample } from "../dashboardFixture.ts";

export type OpenedSample = Awaited<ReturnType<typeof openSample>>;

/**
 * Something that the user has chosen. Consists of texts, so that the same choice can be made again in another
 * client.
 */
export interface UserChoice {
  readonly kind: string;
  /** The title of a filter or widget. */
  readonly of: string;
  /** What was chosen in it, such as the code of a member, the names of several members, or a date. */
  readonly choice: string;
}

export type ChoiceTarget = Omit<UserChoice, "kind">;

export interface ChoiceKind {
  /** Returns all choices of this kind that the user can make at the moment. */
  readonly offer: (dashboard: Dashboard, app: App) => readonly ChoiceTarget[];
  readonly act: (visit: OpenedSample, aim: ChoiceTarget) => unknown;
  /** Whether the new choice replaces an earlier one. */
  readonly replaces?: (earlier: UserChoice, aim: ChoiceTarget) => boolean;
  /** Whether the new choice only reverts an earlier one. `later` are the choices between the two. */
  readonly reverts?: (
    earlier: UserChoice,
    aim: ChoiceTarget,
    later: readonly UserChoice[],
  ) => boolean;
}

export function ensureFound<T>(value: T | undefined | null, what: string): T {
  if (value === undefined || value === null) throw new Error(`There is no ${what}.`);
  return value;
}

export function currentOf({ app }: Pick<OpenedSample, "app">): Dashboard {
  return ensureFound(app.dashboards.current, "open dashboard");
}

export function widgetOf({ widgets }: Dashboard, { of }: ChoiceTarget): Widget {
  const widget = widgets.find(({ title }) => title === of);
  return ensureFound(widget, of);
}

export const listLoaded = ({ widgets }: Dashboard) =>
  widgets.filter(({ isLoaded, chart, grid, swapGrid }) => isLoaded && (chart ?? grid ?? swapGrid));

export const isSameChoice =
  (kind: string) =>
  (earlier: UserChoice, { of }: ChoiceTarget) =>
    earlier.kind === kind && earlier.of === of;
