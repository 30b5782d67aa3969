import { toObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { CheckItem } from "../controls/choices/CheckList.tsx";
import {
  handleRequestError,
  redirectToLoginOnAuthError,
  showServerValidationError,
} from "../host/failures.ts";
import type { WidgetId } from "../host/HostApi.ts";
import { addressOf, request } from "../host/request.ts";
import { trackWidgetChange, updateWidget } from "../host/widgets.ts";
import { getResourceText } from "../text/pageTexts.ts";
import { Exchange } from "../window/Exchange.ts";

/** Columns that are missing here are shown by their ids. */
const COLUMN_TEXTS: Readonly<Record<string, string>> = {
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
  readonly exchange = new Exchange((signal) => this.#loadColumns(signal));
  columns: readonly ExceptionColumn[] = [];
  chosen: readonly string[] = [];

  constructor(sid: string, widgetId: WidgetId) {
    this.#sid = sid;
    this.#widgetId = widgetId;
    observeFields(this);
  }

  /** The columns that the user wants to show or hide, with their new state. */
  get changes(): readonly ExceptionColumn[] {
    return this.columns
      .filter(({ id, checked }) => this.chosen.includes(id) !== checked)
      .map((column) => ({ ...column, checked: !column.checked }));
  }

  choose(chosen: readonly ExceptionColumn[]): void {
    this.chosen = chosen.map(({ id }) => id);
  }

  /** Saves the changes. The dialog closes before the answer arrives, so failures are shown above the page. */
  async save(): Promise<void> {
    const { changes } = this;
    const form = new FormData();
    form.set("sid", this.#sid);
    form.set("widgetId", String(this.#widgetId));
    form.set("action", "updateWidgetContext");
    const states = changes.map(({ id, checked }) => ({ id, newState: checked }));
    form.set("updatedColumnIndices", JSON.stringify(states));
    try {
      const asked = request(addressOf("DataHandler.ashx"), { method: "POST", body: form });
      const changed = { widgetId: this.#widgetId, dashboardSid: this.#sid };
      const answer = await trackWidgetChange(changed, asked);
      // The page may keep the dialog open. Further changes must then be compared with the new state.
      this.columns = this.columns.map(
        (column) => changes.find(({ id }) => id === column.id) ?? column,
      );
      updateWidget(answer);
    } catch (failure) {
      handleRequestError([redirectToLoginOnAuthError, showServerValidationError])(failure);
    }
  }

  async #loadColumns(signal: AbortSignal): Promise<void> {
    const path = ["api", "widgets", "exception", this.#sid, this.#widgetId, "groupColumns"];
    const columns = toObject(await request(addressOf(...path), { signal }));
    this.columns = Object.entries(columns).map(([id, isShown]) => ({
      id,
      text: nameColumn(id),
      checked: isShown === true,
    }));
    this.choose(this.columns.filter(({ checked }) => checked));
  }
}

function nameColumn(id: string): string {
  const key = Object.hasOwn(COLUMN_TEXTS, id) ? COLUMN_TEXTS[id] : undefined;
  return (key && getResourceText(key)) || id;
}
