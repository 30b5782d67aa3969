import { observeFields } from "../../../shared/core/observeFields.ts";
import { uuid } from "../../../shared/core/uuid.ts";
import type { WidgetId } from "../../host/HostApi.ts";
import { optionalAddresses } from "../../host/optionalAddresses.ts";
import { changeWidget } from "../../host/widgets.ts";
import { DialogExchange } from "../../window/DialogExchange.ts";
import { readSorts, type Sort, type SortableField } from "./readSorts.ts";

const ROW_AXIS = 0;
export const COLUMN_AXIS = 1;

/**
 * The state of the dialog in which users sort the rows and columns of a grid by several fields. The most
 * important field comes first.
 */
export class MultiSort {
  readonly exchange = new DialogExchange();
  readonly availableSorts: readonly SortableField[];
  readonly hasMultipleAxes: boolean;
  /** Whether the dialog offers the option to sort the columns in the same way as the rows. */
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

  get canSave(): boolean {
    return this.#savableSorts.length > 0;
  }

  /**
   * Returns what the user has entered, so that the dialog can tell whether anything has changed. Ignores
   * sorts without a field.
   */
  get draft(): unknown {
    const orders = [ROW_AXIS, COLUMN_AXIS].map((axis) =>
      this.#savableSorts
        .filter(({ axisIndex }) => axisIndex === axis)
        .map(({ dataIndex, direction }) => [dataIndex, direction]),
    );
    return [orders, this.isRowSyncActive];
  }

  /** If the columns are sorted like the rows, the dialog hides the fields that sort the columns. */
  get isColumnSortHidden(): boolean {
    return this.canFollowRows && this.isRowSyncActive;
  }

  /** Returns one sort for each line that the dialog shows for the rows or for the columns. */
  listSortLines(axisIndex: number): readonly Sort[] {
    return this.#groupSortsByLine(axisIndex).flatMap(([first]) => first ?? []);
  }

  canDeleteSort(axisIndex: number): boolean {
    return this.#sortsOf(axisIndex).length > 1;
  }

  /**
   * Returns the fields that the user can select for a sort: its current one, and those that don't sort the
   * same axis yet.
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
   * Selects another field for a line of the dialog. If the previous field was a group of several sorts,
   * removes the others.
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

  /** Moves a line of the dialog. Both indexes count the visible lines for the rows or the columns. */
  moveSort(axisIndex: number, oldIndex: number, newIndex: number): void {
    const rows = this.#groupSortsByLine(axisIndex);
    const moved = rows[oldIndex];
    if (!moved) return;
    const inOrder = rows.toSpliced(oldIndex, 1).toSpliced(newIndex, 0, moved).flat();
    this.sorts = [...this.sorts.filter((sort) => sort.axisIndex !== axisIndex), ...inOrder];
  }

  /**
   * Switches between columns that are sorted like the rows, and columns with a sort order of their own. That
   * needs at least one sort, in which the user can select a field.
   */
  toggleSharedSortOrder(): void {
    if (this.#sortsOf(COLUMN_AXIS).length === 0) this.addSort(COLUMN_AXIS);
    this.isRowSyncActive = !this.isRowSyncActive;
  }

  saveSorts(widgetId: WidgetId, dashboardSid: string): Promise<boolean> {
    const address = optionalAddresses.sorts(dashboardSid, widgetId);
    const sorts = this.#savableSorts.map(({ uid: _, ...sort }) => sort);
    const change = { sorts, isRowSyncActive: this.isRowSyncActive };
    return this.exchange.save(() => changeWidget({ widgetId, dashboardSid }, address, change));
  }

  /**
   * The sorts that can be saved. Leaves out those without a field, and those whose field is no longer
   * available, because the dialog shows them as empty.
   */
  get #savableSorts(): readonly Sort[] {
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
   * Returns the sorts for the rows or the columns, one list for each line of the dialog. A group of sorts has
   * one common line.
   */
  #groupSortsByLine(axisIndex: number): readonly (readonly Sort[])[] {
    const own = this.#sortsOf(axisIndex);
    const isFirst = (sort: Sort) => own.find((other) => isSameRow(other, sort)) === sort;
    return own.filter(isFirst).map((first) => own.filter((sort) => isSameRow(sort, first)));
  }
}

/** Identifies the line of the dialog that shows a sort. All sorts of a group have the same line. */
function rowIdOf({ uid, groupId, axisIndex }: Sort): string {
  return groupId === undefined ? uid : `${axisIndex} ${groupId}`;
}

function isSameRow(one: Sort, other: Sort): boolean {
  return rowIdOf(one) === rowIdOf(other);
}
