import { decodePath, findPathIndex, type MemberPath } from "../data-grid/rows/memberPaths.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { WidgetHost } from "../widgets/WidgetHost.ts";

interface RowStateAction {
  readonly action: "expand" | "collapse";
  readonly paths: readonly MemberPath[];
}

/** The expanded rows of a widget. Each request of the dashboard sends them to the server. */
export class ExpandedPaths {
  readonly #widget: Widget;
  readonly #host: WidgetHost;

  constructor(widget: Widget, host: WidgetHost) {
    this.#widget = widget;
    this.#host = host;
  }

  get #paths(): readonly unknown[] {
    const { parameters } = this.#host;
    return parameters.getWidgetParameter(this.#widget.id, this.#parameterName) ?? [];
  }

  get isEmpty(): boolean {
    return this.#paths.length === 0;
  }

  /**
   * Returns the parameters of all widgets for a request that only loads the rows below these members. Doesn't
   * change the list of expanded rows, because other requests may be sent before the answer.
   */
  encodeExpansionParameters(paths: readonly MemberPath[], gridPageSize?: number): string {
    const { parameters } = this.#host;
    const { id } = this.#widget;
    const others = parameters.toList().filter((entry) => entry.id !== id);
    const own = parameters.toList().find((entry) => entry.id === id);
    const entries = [
      ...others,
      { ...own, id, [this.#parameterName]: paths, ...(gridPageSize && { gridPageSize }) },
    ];
    return encodeURIComponent(JSON.stringify(entries.sort((one, other) => one.id - other.id)));
  }

  add(paths: readonly MemberPath[]): void {
    const added = paths.filter((path) => findPathIndex(path, this.#paths) < 0);
    this.#replacePaths([...this.#paths, ...added], { action: "expand", paths });
  }

  remove(paths: readonly MemberPath[]): void {
    const left = this.#paths.filter((path) => findPathIndex(decodePath(path) ?? [], paths) < 0);
    this.#replacePaths(left, { action: "collapse", paths });
  }

  #replacePaths(list: readonly unknown[], action: RowStateAction): void {
    if (action.paths.length === 0) return;
    this.#host.parameters.updateWidgetParameter(this.#widget.id, this.#parameterName, list);
    this.#recordAction(action);
    this.#host.saveToHistory();
  }

  /**
   * Adds the action to the list of its group-by. Servers with the feature `rowStateTracking` need all actions
   * in order.
   */
  #recordAction(action: RowStateAction): void {
    const { parameters, features } = this.#host;
    const { selectedFirstBy } = this.#widget.context ?? {};
    if (!selectedFirstBy || !features.hasFeature("rowStateTracking")) return;
    const key = JSON.stringify({ ...selectedFirstBy, memberCollections: null });
    const actions = parameters.getWidgetParameter(this.#widget.id, "rowStateActions") ?? {};
    parameters.updateWidgetParameter(this.#widget.id, "rowStateActions", {
      ...actions,
      [key]: [...(actions[key] ?? []), action],
    });
  }

  get #parameterName(): "expandedMembers" | "expandedHostCodes" {
    const usesMembers = this.#host.features.hasFeature("usesMemberList");
    return usesMembers ? "expandedMembers" : "expandedHostCodes";
  }
}
