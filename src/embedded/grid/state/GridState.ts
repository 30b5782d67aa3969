import { compareStructural } from "mobx";
import { type JsonObject, toList, toObject, withoutNulls } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { ChangedFields, WidgetRecord } from "../../host/hostPage.ts";
import { onAnswerApplied } from "../../host/widgets.ts";
import type { NeededColumns } from "../columns/addHeaders.ts";
import { createGridStateValue } from "./createGridStateValue.ts";
import { findHeader } from "./findHeader.ts";
import type { GridData, GridStateValue, ViewFlags, WidgetData } from "./GridStateValue.ts";
import { compareGroupings } from "./groupingChange.ts";
import { haveViewFlagsChanged, nextGridState } from "./nextGridState.ts";
import { readCheckedMemberCount, readGridRecord, readGroupingLevels } from "./readGridState.ts";
import { readHeaders } from "./readHeaders.ts";
import type { HeaderInfo } from "./serverGrid.ts";

/** The server's data about a grid. The host page stores this data in the record of the widget. */
export class GridState {
  readonly #record: WidgetRecord;
  readonly #onChange: (before: GridStateValue) => void;
  #wasDetached = false;
  value: GridStateValue;

  /**
   * `onApplied` is called with the previous state whenever the host page has applied an answer to the grid.
   */
  constructor(record: WidgetRecord, onApplied: (before: GridStateValue) => void) {
    this.#record = record;
    this.#onChange = onApplied;
    this.value = createGridStateValue(record);
    observeFields(this);
  }

  /**
   * Updates the state whenever the host page changes the widget's record, until the returned function is
   * called.
   */
  followRecord(): () => void {
    // The host page may have changed the record while the grid was not on the page.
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

  get viewFlags(): ViewFlags {
    return this.value.viewFlags;
  }

  get widgetData(): WidgetData {
    return this.value.widgetData;
  }

  /**
   * Changes fields of the grid, also in the host page's record. Undefined fields stay as they are. Doesn't
   * call `onApplied`.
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

  /** The rows as the host page's record contains them. */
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
   * Removes an earlier message when rows arrive, because some servers don't do this. The grid can only show a
   * message or rows.
   */
  #clearOldMessage({ swapGrid }: JsonObject): void {
    const { message, records } = toObject(swapGrid);
    if (this.gridData.message && !message && toList(records).length > 0)
      this.updateRecord({ message: "" });
  }

  #applyRecordChange(updatedProps: ChangedFields): void {
    const before = this.value.widgetData.groupingLevels;
    const { hasGroupingChanged } = compareGroupings(before, readGroupingLevels(this.#record));
    if (updatedProps.swapGrid || haveViewFlagsChanged(updatedProps) || hasGroupingChanged) {
      this.#setValue(nextGridState(this.value, this.#record, updatedProps));
    } else if (updatedProps.context) {
      const gridData = {
        ...this.gridData,
        numCheckedMembers: readCheckedMemberCount(this.#record),
      };
      this.value = { ...this.value, gridData };
    }
  }

  #setValue(value: GridStateValue): void {
    const before = this.value;
    this.value = value;
    this.#onChange(before);
  }
}
