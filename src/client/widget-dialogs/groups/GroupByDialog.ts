import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readId } from "../../../shared/core/readers.ts";
import { Panel } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import type { Answer } from "../../connection/Connection.ts";
import type { Cube } from "../../connection/session/LoginResponse.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { keyDimensionIdOf } from "../../widgets/keyDimension.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { isAdvancedModeAllowed, supportsAdvancedMode } from "../advancedMode.ts";
import type { DialogOptions, WidgetDialog } from "../DialogCard.ts";
import { DialogLists } from "../DialogLists.ts";
import {
  buildViewBySteps,
  fingerprintOfGroupBys,
  type GroupByState,
  readPathGroupBys,
} from "./groupByState.ts";
import {
  CROSS_BY,
  effectiveDrillPositionOf,
  findCrossBy,
  type GroupBy,
  generateGroupBysParam,
  highestDrillOrder,
  isSameGroupBy,
  makeCrossBy,
  moveGroupBy,
  readGroupBys,
  sortByDrillOrder,
  UNKNOWN_GROUP_BYS,
} from "./groupBys.ts";
import { type AvailableGroupBy, buildGroupByTree } from "./groupByTree.ts";

/**
 * If the server has this feature, users can change all group-bys of a widget. Otherwise, they can only select
 * which one comes first.
 */
export const GROUP_BYS_FEATURE = "modifyGroupBys";

interface Options extends DialogOptions {
  /** The group-bys that the user can choose, in this order. By default, those that the widget has. */
  readonly bys?: readonly JsonObject[];
}

/**
 * The dialog for the group-bys of a widget, in the order in which the user drills down through them. If the
 * user taps a group-by to make it the first one, this is applied at once. Other changes wait until the user
 * applies them.
 */
export class GroupByDialog implements WidgetDialog {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #sortsByDrillOrder: boolean;
  readonly name = "groupByDataComponent";
  readonly changesOnBack = "apply";
  readonly widget: Widget;
  readonly panel: Panel;
  readonly lists: DialogLists<AvailableGroupBy>;
  initialState: GroupByState;
  state: GroupByState;

  constructor(app: App, dashboard: Dashboard, widget: Widget, { panel, bys }: Options = {}) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#sortsByDrillOrder = bys === undefined;
    this.widget = widget;
    const cubeId = readId(toObject(widget.context?.cube).id);
    // Some servers send an id as a text in one place and as a number in another (strict: `numbersSentAsText`).
    const cube = this.#cubes.find(({ id }) => String(id) === String(cubeId));
    this.initialState = {
      bys: bys
        ? readPathGroupBys(bys, widget)
        : (readGroupBys(widget.selectedBys) ?? UNKNOWN_GROUP_BYS),
      cubeId: cube?.id ?? cubeId,
    };
    this.state = this.initialState;
    this.lists = new DialogLists<AvailableGroupBy>({
      nodeKind: "GroupBys",
      title: app.texts.GROUP_BY,
      texts: app.texts,
      canAdd: isAdvancedModeAllowed(dashboard, GROUP_BYS_FEATURE),
      loadAvailableNodes: () => this.#loadAvailableGroupBys(this.state.cubeId),
      isSelected: (node) => this.#isSelected(node),
      toggleNode: (node) => void this.addOrRemoveGroupBy(node),
      toSearchResult: ({ by, text }) => by && { text, by: { ...by, collectionId: undefined } },
      onBasicSearchEnded: () => this.#revertChanges(),
    });
    observeFields(this, { panel: false });
    this.panel = panel ?? new Panel(this);
  }

  /** All group-bys that the dialog lists. The cross-by of a cross tab has its own field. */
  get listedGroupBys(): readonly GroupBy[] {
    const { bys } = this.state;
    return this.#sortsByDrillOrder
      ? sortByDrillOrder(bys)
      : bys.filter((by) => effectiveDrillPositionOf(by) !== CROSS_BY);
  }

  get crossBy(): GroupBy | undefined {
    return findCrossBy(this.state.bys);
  }

  get firstBy(): GroupBy | undefined {
    const selected = keyDimensionIdOf(this.widget.firstBy ?? {});
    return (
      this.listedGroupBys.find((by) => effectiveDrillPositionOf(by) === 1) ??
      this.listedGroupBys.find((by) => keyDimensionIdOf(by) === selected)
    );
  }

  get isChanged(): boolean {
    return fingerprintOfGroupBys(this.state) !== fingerprintOfGroupBys(this.initialState);
  }

  get shouldShowBottomBar(): boolean {
    const isAtCubes = this.lists.openFolders.at(-1)?.cubeId !== undefined;
    return !isAtCubes && (this.#isInAdvancedMode || this.isChanged);
  }

  get supportsReorder(): boolean {
    return supportsAdvancedMode(this.#dashboard, GROUP_BYS_FEATURE);
  }

  /**
   * Whether the user can drag group-bys. Without `modifyGroupBys`, they can only drag one to the field of the
   * cross-by.
   */
  get supportsDragDrop(): boolean {
    const isCrossTab = this.widget.kind === "crosstab" && this.crossBy !== undefined;
    const isAdvancedViewer = this.#dashboard.description.isAdvancedViewer === true;
    return this.supportsReorder || (isAdvancedViewer && isCrossTab);
  }

  /** Whether the user can choose that the rows of a group-by are always expanded. */
  get supportsAlwaysExpanded(): boolean {
    const isPossible = this.#dashboard.features.hasFeature("multiBy") && this.supportsReorder;
    return isPossible && this.widget.supportsMultiBy === true;
  }

  /**
   * Makes a group-by the first one. This is applied at once, unless the user has already made other changes.
   */
  async makeFirstBy(by: GroupBy): Promise<void> {
    if (effectiveDrillPositionOf(by) === 0) return;
    if (by !== this.firstBy) {
      const bys = this.state.bys.map((each) => (each === by ? { ...by, newOrder: 1 } : each));
      await (this.shouldShowBottomBar ? this.#changeGroupBys(bys) : this.#applyAtOnce(bys));
    } else if (!this.shouldShowBottomBar) await this.panel.dismiss();
  }

  async swapCrossByWithFirst(): Promise<void> {
    const { crossBy, firstBy } = this;
    if (crossBy && firstBy) await this.#applyAtOnce(makeCrossBy(this.state.bys, firstBy));
  }

  /** Moves a group-by in the drill order. `from` and `to` count only the rows that are part of this order. */
  async moveRow(from: number, to: number): Promise<void> {
    const rows = this.listedGroupBys.filter((by) => effectiveDrillPositionOf(by) > 0);
    const target = rows[to];
    if (target)
      await this.#changeGroupBys(
        moveGroupBy(this.state.bys, rows[from], effectiveDrillPositionOf(target)),
      );
  }

  /**
   * Makes a row the cross-by of a cross tab. `rowIndex` counts only the rows that are part of the drill
   * order.
   */
  async makeRowCrossBy(rowIndex: number): Promise<void> {
    const by = this.listedGroupBys.filter((each) => effectiveDrillPositionOf(each) > 0)[rowIndex];
    if (!by) return;
    const bys = makeCrossBy(this.state.bys, by);
    await (this.supportsReorder ? this.#changeGroupBys(bys) : this.#applyAtOnce(bys));
  }

  async toggleAlwaysExpanded(by: GroupBy): Promise<void> {
    const isExpanded = by.isExpanded !== true;
    await this.#changeGroupBys(
      this.state.bys.map((each) => (each === by ? { ...by, isExpanded } : each)),
    );
  }

  async removeGroupBy(by: GroupBy): Promise<void> {
    await this.#changeGroupBys(this.state.bys.filter((each) => each !== by));
  }

  /** Adds a group-by, or removes it if the widget has it. If the item is a cube, switches to this cube. */
  async addOrRemoveGroupBy({ by, cubeId }: AvailableGroupBy): Promise<void> {
    if (cubeId !== undefined) return this.#switchCube(cubeId);
    if (!by) return;
    const { bys } = this.state;
    const others = bys.filter((each) => !isSameGroupBy(each, by));
    if (others.length < bys.length) return this.#changeGroupBys(others);
    const { keyId, dimId, displayText, isExpanded, collectionId } = by;
    // A new group-by has no position in the drill order at the server yet.
    const { drillOrder: _, ...sent } = by.sent ?? {};
    const position = { index: -1, newOrder: highestDrillOrder(bys) + 1 };
    await this.#changeGroupBys([
      ...bys,
      { keyId, dimId, displayText, isExpanded, collectionId, sent, ...position },
    ]);
  }

  get backAction(): (() => void) | undefined {
    return this.lists.backAction;
  }

  closeInnerPart(cause: "apply" | "cancel"): boolean {
    return cause === "apply" ? this.lists.returnToSelectedTab() : this.lists.cancelBasicSearch();
  }

  apply(): Promise<boolean> {
    const { update } = this.#dashboard;
    const { bys, cubeId } = this.state;
    if (!this.supportsReorder) {
      return update(this.widget, {
        downLevel: buildViewBySteps(bys, this.#dashboard.features),
        fields: { changeBy: "true" },
      });
    }
    const groupBys = generateGroupBysParam(bys);
    const sendsCube = this.#isInAdvancedMode && cubeId !== undefined;
    return update(this.widget, { downLevel: { groupBys, ...(sendsCube && { cubeId }) } });
  }

  get #isInAdvancedMode(): boolean {
    return this.lists.viewMode === "advanced";
  }

  #isSelected({ by, children, cubeId }: AvailableGroupBy): boolean {
    if (children) return children.some((node) => this.#isSelected(node));
    if (!by) return cubeId === this.state.cubeId;
    return this.state.bys.some((each) => isSameGroupBy(each, by));
  }

  /**
   * Applies changed group-bys, and closes the dialog. If the server refuses them, restores the previous ones.
   */
  async #applyAtOnce(bys: readonly GroupBy[]): Promise<void> {
    const before = this.state;
    this.state = { ...before, bys };
    await this.panel.applyAndClose();
    if (this.panel.isOpen) this.state = before;
  }

  #changeGroupBys(bys: readonly GroupBy[]): Promise<void> {
    return this.panel.delayDismissUntil(this.#requestGroupByChange(bys));
  }

  /** Shows the changed group-bys at once. If the server refuses them, restores the previous ones. */
  async #requestGroupByChange(bys: readonly GroupBy[]): Promise<void> {
    const before = this.state;
    this.state = { ...before, bys };
    const answer = await this.#requestGroupBys(this.state);
    this.state = answer.ok
      ? { ...before, bys: readGroupBys(answer.data?.selectedBys) ?? bys }
      : before;
    if (!answer.ok) this.#app.connection.showFailure(answer);
  }

  async #switchCube(cubeId: Cube["id"]): Promise<void> {
    if (cubeId === this.state.cubeId) return this.lists.leaveFolder();
    const answer = await this.#loadAvailableGroupBys(cubeId, true);
    if (answer.ok) this.lists.setAvailableNodes(answer.data ?? []);
    else this.#app.connection.showFailure(answer);
  }

  async #loadAvailableGroupBys(
    cubeId: Cube["id"] | undefined,
    mask = false,
  ): Promise<Answer<readonly AvailableGroupBy[]>> {
    const { isChanged, state } = this;
    const answer = await this.#requestGroupBys(
      { ...state, cubeId },
      { includeAvailableBys: true },
      mask,
    );
    if (!answer.ok) return answer;
    const { availableBys, selectedBys } = answer.data ?? {};
    // Ignore the group-bys in the answer if the user has changed them during the request.
    if (state === this.state) {
      this.state = { bys: readGroupBys(selectedBys) ?? state.bys, cubeId };
      // The server's list can be more complete than that of the widget. This difference must not count as a
      // change by the user.
      if (!isChanged && cubeId === this.initialState.cubeId) this.initialState = this.state;
    }
    const cubes = { cubes: this.#cubes, cubeId, texts: this.#app.texts };
    return { ok: true, data: buildGroupByTree(readGroupBys(availableBys) ?? [], cubes) };
  }

  #requestGroupBys(
    { bys, cubeId }: GroupByState,
    fields = {},
    mask = true,
  ): Promise<Answer<JsonObject>> {
    // An empty list would remove all group-bys. If they are unknown, send null.
    const groupBys = bys === UNKNOWN_GROUP_BYS ? null : JSON.stringify(generateGroupBysParam(bys));
    return this.#dashboard.requestData(
      {
        widgetId: this.widget.id,
        subAction: "groupBys",
        groupBys,
        cubeId: cubeId ?? null,
        ...fields,
      },
      mask ? {} : { mask },
    );
  }

  get #cubes(): readonly Cube[] {
    const { cubes = [], geoCubes = [] } = this.#app.session.response ?? {};
    return this.widget.kind === "geowidget" ? geoCubes : cubes;
  }

  /**
   * Reverts all changes since the dialog was opened. Call when the user cancels a search that was started in
   * basic mode.
   */
  #revertChanges(): void {
    if (this.state.cubeId !== this.initialState.cubeId) this.lists.setAvailableNodes(undefined);
    this.state = this.initialState;
  }
}
