import { compareStructural } from "mobx";
import { type JsonObject, toList, toObject, withoutNulls } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { ChangedFields, WidgetRecord } from "../../host/hostPage.ts";
import { onAnswerApplied } from "../../host/widgets.ts";
import type { NeededColumns } from "../columns/addHeaders.ts";
import { createGridStateValue } from "./createGridStateValue.ts";
import { compareDrillOrders } from "./drillOrder.ts";
import { findHeader } from "./findHeader.ts";
import type { GridData, GridStateValue, GridViewFlags, WidgetData } from "./GridStateValue.ts";
import { hasViewChanged, nextGridState } from "./nextGridState.ts";
import { readCheckedCount, readGridRecord, readSelectedBys } from "./readGridState.ts";
import { readHeaders } from "./readHeaders.ts";
import type { HeaderInfo } from "./serverGrid.ts";

/** The server's data about a grid, read from the page's record. */
export class GridState {
  readonly #record: WidgetRecord;
  readonly #onChange: (before: GridStateValue) => void;
  #wasDetached = false;
  value: GridStateValue;

  /** `onApplied` is called with the previous state after each change by the host page. */
  constructor(record: WidgetRecord, onApplied: (before: GridStateValue) => void) {
    this.#record = record;
    this.#onChange = onApplied;
    this.value = createGridStateValue(record);
    observeFields(this);
  }

  /** Updates the state whenever the page's record changes, until the returned function is called. */
  followRecord(): () => void {
    // The record may have changed while the grid was not on the page.
    if (this.#wasDetached || readGridRecord(this.#record) !== this.value.gridRecord) {
      this.#setValue(createGridStateValue(this.#record, this.value.neededColumns));
    }
    const end = onAnswerApplied(this.#record, ({ answer, changed }) => {
      this.#applyRecordChange(changed);
      this.#clearOldMessage(toObject(answer));
    });
    return () => {
      end();
      this.#wasDetached = true;
    };
  }

  get gridData(): GridData {
    return this.value.gridData;
  }

  get gridView(): GridViewFlags {
    return this.value.gridView;
  }

  get widgetData(): WidgetData {
    return this.value.widgetData;
  }

  /**
   * Changes fields of the grid in the page's record. Undefined ones stay as they are. Unlike a change by the
   * page, this doesn't call `onApplied`.
   */
  updateRecord(swapGrid: JsonObject): void {
    const definedFields = Object.entries(swapGrid).filter(([, value]) => value !== undefined);
    const fields = withoutNulls(Object.fromEntries(definedFields));
    const changed: ChangedFields = {
      swapGrid: readGridRecord(this.#record)?.apply(fields) ?? true,
    };
    this.value = nextGridState(this.value, this.#record, changed);
  }

  /**
   * Adds the columns that expanded rows need. If these are known already, the state stays the same object,
   * because otherwise all cells would be redrawn.
   */
  addColumns({ headers, widths }: NeededColumns): void {
    const before = this.value.neededColumns;
    const neededColumns = {
      headers: { ...before.headers, ...headers },
      widths: { ...before.widths, ...widths },
    };
    if (compareStructural(neededColumns, before)) return;
    const changed: ChangedFields = { swapGrid: { columns: true } };
    this.value = nextGridState({ ...this.value, neededColumns }, this.#record, changed);
  }

  /** The rows in the page's record. */
  get storedRows(): readonly JsonObject[] {
    return toList(readGridRecord(this.#record)?.get("records"));
  }

  /** Changes fields of the header with this id, which may belong to a column or a row. */
  updateHeader(id: string, fields: HeaderInfo): void {
    for (const side of ["columns", "rows"] as const) {
      const structure = readHeaders(readGridRecord(this.#record)?.get(side));
      const header = findHeader(id, structure);
      if (!header) continue;
      const headers = Object.entries(structure?.headerMap ?? {}).map(([key, each]) => {
        return [key, each === header ? { ...header, ...fields } : each];
      });
      this.updateRecord({ [side]: { ...structure, headerMap: Object.fromEntries(headers) } });
    }
  }

  /**
   * The grid shows either a message or rows. But servers that send rows don't always clear an earlier
   * message.
   */
  #clearOldMessage({ swapGrid }: JsonObject): void {
    const { message, records } = toObject(swapGrid);
    if (this.gridData.message && !message && toList(records).length > 0)
      this.updateRecord({ message: "" });
  }

  #applyRecordChange(updatedProps: ChangedFields): void {
    const before = this.value.widgetData.selectedBys;
    const selectedBysData = compareDrillOrders(before, readSelectedBys(this.#record));
    const { drillOrderChanged } = selectedBysData;
    if (updatedProps.swapGrid || hasViewChanged(updatedProps) || drillOrderChanged) {
      this.#setValue(nextGridState(this.value, this.#record, updatedProps, selectedBysData));
    } else if (updatedProps.context) {
      const gridData = { ...this.gridData, numCheckedMembers: readCheckedCount(this.#record) };
      this.value = { ...this.value, gridData };
    }
  }

  #setValue(value: GridStateValue): void {
    const before = this.value;
    this.value = value;
    this.#onChange(before);
  }
}
