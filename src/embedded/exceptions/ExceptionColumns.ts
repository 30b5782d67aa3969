import { toObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { CheckItem } from "../controls/choices/CheckList.tsx";
import {
  makeFailureHandler,
  redirectToLoginOnAuthError,
  showServerValidationError,
} from "../host/failures.ts";
import type { WidgetId } from "../host/HostApi.ts";
import { buildServerAddress, request } from "../host/request.ts";
import { applyDataHandlerAnswer, trackWidgetChange } from "../host/widgets.ts";
import { getResourceText } from "../text/pageTexts.ts";
import { DialogExchange } from "../window/DialogExchange.ts";

/** The text keys of the column names. All other columns are shown by their ids. */
const COLUMN_TEXT_KEYS: Readonly<Record<string, string>> = {
  de_totals: "IDS_TOTALS_TITLE",
  de_passed: "IDS_CDTYPE_PASSED",
  de_percentpassed: "IDS_CDTYPE_PASSED_PERCENT",
  de_failed: "IDS_CDTYPE_FAILED",
  de_percentfailed: "IDS_CDTYPE_FAILED_PERCENT",
};

export interface ExceptionColumn extends CheckItem {
  readonly id: string;
  /** Whether the widget shows the column now. */
  readonly checked: boolean;
}

/** The columns of a widget that counts how many members pass or fail a test. */
export class ExceptionColumns {
  readonly #sid: string;
  readonly #widgetId: WidgetId;
  readonly exchange = new DialogExchange((signal) => this.#loadColumns(signal));
  columns: readonly ExceptionColumn[] = [];
  selectedIds: readonly string[] = [];

  constructor(sid: string, widgetId: WidgetId) {
    this.#sid = sid;
    this.#widgetId = widgetId;
    observeFields(this);
  }

  /** The columns that the user wants to show or hide, with their new state. */
  get changedColumns(): readonly ExceptionColumn[] {
    return this.columns
      .filter(({ id, checked }) => this.selectedIds.includes(id) !== checked)
      .map((column) => ({ ...column, checked: !column.checked }));
  }

  setSelectedColumns(selected: readonly ExceptionColumn[]): void {
    this.selectedIds = selected.map(({ id }) => id);
  }

  /** Saves the changes. The dialog closes before the answer arrives, so failures are shown above the page. */
  async save(): Promise<void> {
    const { changedColumns } = this;
    const form = new FormData();
    form.set("sid", this.#sid);
    form.set("widgetId", String(this.#widgetId));
    form.set("action", "updateWidgetContext");
    const states = changedColumns.map(({ id, checked }) => ({ id, newState: checked }));
    form.set("updatedColumnIndices", JSON.stringify(states));
    try {
      const pendingAnswer = request(buildServerAddress("DataHandler.ashx"), {
        method: "POST",
        body: form,
      });
      const changedWidget = { widgetId: this.#widgetId, dashboardSid: this.#sid };
      const answer = await trackWidgetChange(changedWidget, pendingAnswer);
      // The page may keep the dialog open. Further changes must then be compared with the new state.
      this.columns = this.columns.map(
        (column) => changedColumns.find(({ id }) => id === column.id) ?? column,
      );
      applyDataHandlerAnswer(answer);
    } catch (failure) {
      makeFailureHandler([redirectToLoginOnAuthError, showServerValidationError])(failure);
    }
  }

  async #loadColumns(signal: AbortSignal): Promise<void> {
    const path = ["api", "widgets", "exception", this.#sid, this.#widgetId, "groupColumns"];
    const columns = toObject(await request(buildServerAddress(...path), { signal }));
    this.columns = Object.entries(columns).map(([id, isShown]) => ({
      id,
      text: columnNameOf(id),
      checked: isShown === true,
    }));
    this.setSelectedColumns(this.columns.filter(({ checked }) => checked));
  }
}

function columnNameOf(id: string): string {
  const key = Object.hasOwn(COLUMN_TEXT_KEYS, id) ? COLUMN_TEXT_KEYS[id] : undefined;
  return (key && getResourceText(key)) || id;
}
