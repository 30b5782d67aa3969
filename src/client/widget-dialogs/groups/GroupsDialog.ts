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
import type { DialogOptions, WidgetDialog } from "../DialogCard.ts";
import { DialogLists } from "../DialogLists.ts";
import { isAdvancedModeAllowed, supportsAdvancedMode } from "../rights.ts";
import { type AvailableBy, buildAvailableBysTree } from "./availableBys.ts";
import {
  type By,
  CROSS_BY,
  crossByOf,
  drillPositionOf,
  generateGroupBysParam,
  highestOrder,
  isSameBy,
  makeCrossBy,
  moveGroup,
  readBys,
  sortByDrillOrder,
  UNKNOWN_BYS,
} from "./bys.ts";
import { type GroupsState, groupsFingerprint, readOfferedBys, viewBySteps } from "./groupsState.ts";

/**
 * With this feature of the server, users can change all group-bys. Without it, they can only select the first
 * one.
 */
export const GROUPS_FEATURE = "modifyGroupBys";

interface Options extends DialogOptions {
  /** The available group-bys, in this order. By default, those of the widget. */
  readonly bys?: readonly JsonObject[];
}

/**
 * The dialog for the group-bys of a widget, in the order in which the user drills down through them. A tap on
 * another group-by is applied at once. Other changes wait until the user applies them.
 */
export class GroupsDialog implements WidgetDialog {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #isSorted: boolean;
  readonly name = "groupByDataComponent";
  readonly onBack = "apply";
  readonly widget: Widget;
  readonly panel: Panel;
  readonly lists: DialogLists<AvailableBy>;
  initialState: GroupsState;
  state: GroupsState;

  constructor(app: App, dashboard: Dashboard, widget: Widget, { panel, bys }: Options = {}) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#isSorted = bys === undefined;
    this.widget = widget;
    const cubeId = readId(toObject(widget.context?.cube).id);
    // Some servers send an id as a text in one place and as a number in another (strict: `texts`).
    const cube = this.#cubes.find(({ id }) => String(id) === String(cubeId));
    this.initialState = {
      bys: bys ? readOfferedBys(bys, widget) : (readBys(widget.selectedBys) ?? UNKNOWN_BYS),
      cubeId: cube?.id ?? cubeId,
    };
    this.state = this.initialState;
    this.lists = new DialogLists<AvailableBy>({
      content: "GroupBys",
      title: app.texts.GROUP_BY,
      texts: app.texts,
      canAdd: isAdvancedModeAllowed(dashboard, GROUPS_FEATURE),
      load: () => this.#loadAvailable(this.state.cubeId),
      isChosen: (node) => this.#isChosen(node),
      choose: (node) => void this.toggleAvailableItem(node),
      find: ({ by, text }) => by && { text, by: { ...by, collectionId: undefined } },
      onReturn: () => this.#revertChanges(),
    });
    observeFields(this, { panel: false });
    this.panel = panel ?? new Panel(this);
  }

  /** All group-bys except the second one of a cross tab. */
  get rows(): readonly By[] {
    const { bys } = this.state;
    return this.#isSorted
      ? sortByDrillOrder(bys)
      : bys.filter((by) => drillPositionOf(by) !== CROSS_BY);
  }

  get crossBy(): By | undefined {
    return crossByOf(this.state.bys);
  }

  get firstBy(): By | undefined {
    const selected = keyDimensionIdOf(this.widget.firstBy ?? {});
    return (
      this.rows.find((by) => drillPositionOf(by) === 1) ??
      this.rows.find((by) => keyDimensionIdOf(by) === selected)
    );
  }

  get isChanged(): boolean {
    return groupsFingerprint(this.state) !== groupsFingerprint(this.initialState);
  }

  get shouldShowBottomBar(): boolean {
    const isAtCubes = this.lists.path.at(-1)?.cubeId !== undefined;
    return !isAtCubes && (this.#isAdvanced || this.isChanged);
  }

  get supportsReorder(): boolean {
    return supportsAdvancedMode(this.#dashboard, GROUPS_FEATURE);
  }

  /** Without `modifyGroupBys`, the user can only drag a group-by to make it the second one of a cross tab. */
  get supportsDragDrop(): boolean {
    const isCrossTab = this.widget.kind === "crosstab" && this.crossBy !== undefined;
    const isAdvancedViewer = this.#dashboard.description.isAdvancedViewer === true;
    return this.supportsReorder || (isAdvancedViewer && isCrossTab);
  }

  /** Whether the user can choose group-bys whose rows are always expanded. */
  get supportsMultiBy(): boolean {
    const isPossible = this.#dashboard.features.hasFeature("multiBy") && this.supportsReorder;
    return isPossible && this.widget.supportsMultiBy === true;
  }

  /** Applies the new order at once, unless the user has already made other changes. */
  async makeFirstBy(by: By): Promise<void> {
    if (drillPositionOf(by) === 0) return;
    if (by !== this.firstBy) {
      const bys = this.state.bys.map((each) => (each === by ? { ...by, newOrder: 1 } : each));
      await (this.shouldShowBottomBar ? this.#changeBys(bys) : this.#applyAtOnce(bys));
    } else if (!this.shouldShowBottomBar) await this.panel.dismiss();
  }

  async swapCrossBy(): Promise<void> {
    const { crossBy, firstBy } = this;
    if (crossBy && firstBy) await this.#applyAtOnce(makeCrossBy(this.state.bys, firstBy));
  }

  /** Both positions count only the rows that have a position in the drill order. */
  async moveRow(from: number, to: number): Promise<void> {
    const rows = this.rows.filter((by) => drillPositionOf(by) > 0);
    const target = rows[to];
    if (target)
      await this.#changeBys(moveGroup(this.state.bys, rows[from], drillPositionOf(target)));
  }

  /**
   * Makes a row the second group-by of a cross tab. `rowIndex` counts only the rows that have a position in
   * the drill order.
   */
  async dropOnCrossBy(from: number): Promise<void> {
    const by = this.rows.filter((each) => drillPositionOf(each) > 0)[from];
    if (!by) return;
    const bys = makeCrossBy(this.state.bys, by);
    await (this.supportsReorder ? this.#changeBys(bys) : this.#applyAtOnce(bys));
  }

  async toggleExpanded(by: By): Promise<void> {
    const isExpanded = by.isExpanded !== true;
    await this.#changeBys(
      this.state.bys.map((each) => (each === by ? { ...by, isExpanded } : each)),
    );
  }

  async remove(by: By): Promise<void> {
    await this.#changeBys(this.state.bys.filter((each) => each !== by));
  }

  /** Adds or removes a group-by, or switches to another cube. */
  async toggleAvailableItem({ by, cubeId }: AvailableBy): Promise<void> {
    if (cubeId !== undefined) return this.#chooseCube(cubeId);
    if (!by) return;
    const { bys } = this.state;
    const others = bys.filter((each) => !isSameBy(each, by));
    if (others.length < bys.length) return this.#changeBys(others);
    const { keyId, dimId, displayText, isExpanded, collectionId } = by;
    // A new group-by has no position in the drill order yet.
    const { drillOrder: _, ...sent } = by.sent ?? {};
    const place = { index: -1, newOrder: highestOrder(bys) + 1 };
    await this.#changeBys([
      ...bys,
      { keyId, dimId, displayText, isExpanded, collectionId, sent, ...place },
    ]);
  }

  get backAction(): (() => void) | undefined {
    return this.lists.backAction;
  }

  closeInnerPart(cause: "apply" | "cancel"): boolean {
    return cause === "apply" ? this.lists.returnToSelected() : this.lists.cancelSearch();
  }

  apply(): Promise<boolean> {
    const { update } = this.#dashboard;
    const { bys, cubeId } = this.state;
    if (!this.supportsReorder) {
      return update(this.widget, {
        downLevel: viewBySteps(bys, this.#dashboard.features),
        fields: { changeBy: "true" },
      });
    }
    const groupBys = generateGroupBysParam(bys);
    const isTold = this.#isAdvanced && cubeId !== undefined;
    return update(this.widget, { downLevel: { groupBys, ...(isTold && { cubeId }) } });
  }

  get #isAdvanced(): boolean {
    return this.lists.viewMode === "advanced";
  }

  #isChosen({ by, children, cubeId }: AvailableBy): boolean {
    if (children) return children.some((node) => this.#isChosen(node));
    if (!by) return cubeId === this.state.cubeId;
    return this.state.bys.some((each) => isSameBy(each, by));
  }

  /** If the server refuses the changed list, the previous one is restored. */
  async #applyAtOnce(bys: readonly By[]): Promise<void> {
    const before = this.state;
    this.state = { ...before, bys };
    await this.panel.apply();
    if (this.panel.isOpen) this.state = before;
  }

  #changeBys(bys: readonly By[]): Promise<void> {
    return this.panel.waitForCalculation(this.#requestChange(bys));
  }

  /** Shows a changed list at once, and restores the previous one if the server refuses it. */
  async #requestChange(bys: readonly By[]): Promise<void> {
    const before = this.state;
    this.state = { ...before, bys };
    const answer = await this.#ask(this.state);
    this.state = answer.ok ? { ...before, bys: readBys(answer.data?.selectedBys) ?? bys } : before;
    if (!answer.ok) this.#app.connection.showFailure(answer);
  }

  async #chooseCube(cubeId: Cube["id"]): Promise<void> {
    if (cubeId === this.state.cubeId) return this.lists.goUp();
    const answer = await this.#loadAvailable(cubeId, true);
    if (answer.ok) this.lists.setTree(answer.data ?? []);
    else this.#app.connection.showFailure(answer);
  }

  async #loadAvailable(
    cubeId: Cube["id"] | undefined,
    mask = false,
  ): Promise<Answer<readonly AvailableBy[]>> {
    const { isChanged, state } = this;
    const answer = await this.#ask({ ...state, cubeId }, { includeAvailableBys: true }, mask);
    if (!answer.ok) return answer;
    const { availableBys, selectedBys } = answer.data ?? {};
    // The user may have changed the list since the request was sent.
    if (state === this.state) {
      this.state = { bys: readBys(selectedBys) ?? state.bys, cubeId };
      // The server's list can be more complete than that of the widget. This is not a change by the user.
      if (!isChanged && cubeId === this.initialState.cubeId) this.initialState = this.state;
    }
    const cubeText = this.#app.texts.IDS_ST_CUBE;
    const cubes = { cubes: this.#cubes, cubeId, cubeText };
    return { ok: true, data: buildAvailableBysTree(readBys(availableBys) ?? [], cubes) };
  }

  #ask({ bys, cubeId }: GroupsState, fields = {}, mask = true): Promise<Answer<JsonObject>> {
    // Send null instead of an empty list, which would remove all groups.
    const groupBys = bys === UNKNOWN_BYS ? null : JSON.stringify(generateGroupBysParam(bys));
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

  /** Call when the user cancels a search. Reverts all changes since the dialog was opened. */
  #revertChanges(): void {
    if (this.state.cubeId !== this.initialState.cubeId) this.lists.setTree(undefined);
    this.state = this.initialState;
  }
}
