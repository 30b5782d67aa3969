import { observeFields } from "../../../shared/core/observeFields.ts";
import { uuid } from "../../../shared/core/uuid.ts";
import type { WidgetId } from "../../host/HostApi.ts";
import { optionalAddresses } from "../../host/optionalAddresses.ts";
import { changeWidget } from "../../host/widgets.ts";
import { Exchange } from "../../window/Exchange.ts";
import { readSorts, type Sort, type SortableField } from "./readSorts.ts";

const ROW_AXIS = 0;
export const COLUMN_AXIS = 1;

/**
 * The sort order of a grid: the fields by which its rows and its columns are sorted, starting with the most
 * important one.
 */
export class MultiSort {
  readonly exchange = new Exchange();
  readonly availableSorts: readonly SortableField[];
  readonly hasMultipleAxes: boolean;
  /** Whether the user can make the columns follow the order of the rows. */
  readonly canFollowRows: boolean;
  sorts: readonly Sort[];
  isRowSyncActive: boolean;

  constructor(gridData: unknown) {
    const gridSorts = readSorts(gridData);
    this.sorts = gridSorts.sorts;
    this.availableSorts = gridSorts.availableSorts;
    this.hasMultipleAxes = gridSorts.hasMultipleAxes;
    this.canFollowRows = gridSorts.allowSyncRowSort;
    this.isRowSyncActive = this.#sortsOf(COLUMN_AXIS).length === 0;
    observeFields(this);
  }

  get canApply(): boolean {
    return this.#completeSorts.length > 0;
  }

  /** The user's input, to find out whether it has changed. Rows without a field don't count. */
  get draft(): unknown {
    const orders = [ROW_AXIS, COLUMN_AXIS].map((axis) =>
      this.#completeSorts
        .filter(({ axisIndex }) => axisIndex === axis)
        .map(({ dataIndex, direction }) => [dataIndex, direction]),
    );
    return [orders, this.isRowSyncActive];
  }

  /** While the columns follow the order of the rows, the dialog hides their own fields. */
  get isColumnSortHidden(): boolean {
    return this.canFollowRows && this.isRowSyncActive;
  }

  /** Returns one sort for each row that the dialog shows for an axis. */
  listVisibleSorts(axisIndex: number): readonly Sort[] {
    return this.#groupByRow(axisIndex).flatMap(([first]) => first ?? []);
  }

  canDeleteSort(axisIndex: number): boolean {
    return this.#sortsOf(axisIndex).length > 1;
  }

  /**
   * Returns the fields that the user can select in a row: those that don't sort the same axis yet, and the
   * current one. Rows and columns may have fields with the same id, for example their totals.
   */
  listSelectableFields({ axisIndex, id }: Sort): readonly SortableField[] {
    const used = new Set(this.#sortsOf(axisIndex).map((sort) => sort.id));
    return this.availableSorts.filter(
      (field) => field.axisIndex === axisIndex && (field.id === id || !used.has(field.id)),
    );
  }

  addSort(axisIndex: number): void {
    const added = { dataIndex: "", direction: "descending", isUserSet: false, axisIndex } as const;
    this.sorts = [...this.sorts, { ...added, id: uuid(), uid: uuid() }];
  }

  deleteSort(deleted: Sort): void {
    this.sorts = this.sorts.filter((sort) => !isSameRow(sort, deleted));
  }

  /**
   * Selects another field in a row. The other sorts of its group, and all unknown data about the previous
   * field, are removed.
   */
  setSortField(updated: Sort, { id }: SortableField): void {
    if (id === updated.id) return;
    const { uid, direction, axisIndex } = updated;
    this.sorts = this.sorts.flatMap((sort) => {
      if (sort.uid === uid)
        return { uid, id, dataIndex: id, direction, isUserSet: true, axisIndex };
      return isSameRow(sort, updated) ? [] : sort;
    });
  }

  toggleSortDirection(changed: Sort): void {
    const direction = changed.direction === "ascending" ? "descending" : "ascending";
    this.sorts = this.sorts.map((sort) =>
      isSameRow(sort, changed) ? { ...sort, direction, isUserSet: true } : sort,
    );
  }

  /** Both indexes count the rows that the dialog shows. */
  moveSort(axisIndex: number, oldIndex: number, newIndex: number): void {
    const rows = this.#groupByRow(axisIndex);
    const moved = rows[oldIndex];
    if (!moved) return;
    const inOrder = rows.toSpliced(oldIndex, 1).toSpliced(newIndex, 0, moved).flat();
    this.sorts = [...this.sorts.filter((sort) => sort.axisIndex !== axisIndex), ...inOrder];
  }

  /** If the columns get their own order, they need a row in which the user can select a field. */
  toggleRowSync(): void {
    if (this.#sortsOf(COLUMN_AXIS).length === 0) this.addSort(COLUMN_AXIS);
    this.isRowSyncActive = !this.isRowSyncActive;
  }

  saveSorts(widgetId: WidgetId, dashboardSid: string): Promise<boolean> {
    const address = optionalAddresses.sorts(dashboardSid, widgetId);
    const sorts = this.#completeSorts.map(({ uid: _, ...sort }) => sort);
    const change = { sorts, isRowSyncActive: this.isRowSyncActive };
    return this.exchange.save(() => changeWidget({ widgetId, dashboardSid }, address, change));
  }

  /**
   * All sorts for which a field is selected. If a field is no longer available, its row looks empty, so it
   * doesn't count.
   */
  get #completeSorts(): readonly Sort[] {
    const { availableSorts: offered, sorts } = this;
    const isOffered = ({ axisIndex, id }: Sort) =>
      offered.some((field) => field.axisIndex === axisIndex && field.id === id);
    const rows = new Set(sorts.filter(isOffered).map(rowIdOf));
    const hasField = (sort: Sort) => offered.length === 0 || rows.has(rowIdOf(sort));
    return sorts.filter((sort) => sort.dataIndex !== "" && hasField(sort));
  }

  #sortsOf(axisIndex: number): readonly Sort[] {
    return this.sorts.filter((sort) => sort.axisIndex === axisIndex);
  }

  /**
   * Returns the sorts of an axis by the rows of the dialog. A row contains several sorts if these form a
   * group.
   */
  #groupByRow(axisIndex: number): readonly (readonly Sort[])[] {
    const own = this.#sortsOf(axisIndex);
    const isFirst = (sort: Sort) => own.find((other) => isSameRow(other, sort)) === sort;
    return own.filter(isFirst).map((first) => own.filter((sort) => isSameRow(sort, first)));
  }
}

/** All sorts of a group on the same axis have the same row. */
function rowIdOf({ uid, groupId, axisIndex }: Sort): string {
  return groupId === undefined ? uid : `${axisIndex} ${groupId}`;
}

function isSameRow(one: Sort, other: Sort): boolean {
  return rowIdOf(one) === rowIdOf(other);
}
