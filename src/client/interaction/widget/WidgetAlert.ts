import type { JsonObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readTextOrNumber } from "../../../shared/core/readers.ts";
import { shareRunningCall } from "../../../shared/core/shareRunningCall.ts";
import type { App } from "../../app/App.ts";

/** The alert that has led the user to a dashboard. It is about one widget. */
export class WidgetAlert {
  readonly #app: App;
  readonly #criteriaFormula: unknown;
  readonly #closed: AbortSignal;
  readonly widgetId: number;
  readonly jobName: string;
  readonly subject: string;
  readonly message: string;
  /**
   * The rule that has triggered the alert, as a text for the user. Empty until the server has converted the
   * rule to text.
   */
  criteria = "";

  constructor(app: App, alert: JsonObject, closed: AbortSignal) {
    this.#app = app;
    this.#criteriaFormula = alert.criteriaFormula;
    this.#closed = closed;
    this.widgetId = Number(alert.id);
    this.jobName = readTextOrNumber(alert.jobName) ?? "";
    this.subject = readTextOrNumber(alert.subject) ?? "";
    this.message = readTextOrNumber(alert.message) ?? "";
    observeFields(this);
  }

  /**
   * Lets the server convert the alert's rule to text, unless this is already done. After a failure, the next
   * card that opens tries again.
   */
  readonly loadCriteria = shareRunningCall(async () => {
    if (this.criteria !== "" || !this.#criteriaFormula) return;
    const { connection, messages, texts } = this.#app;
    const answer = await connection.requestService("api/rules/formulas?to=readableText&from=ast", {
      json: this.#criteriaFormula,
      mask: false,
      isRepeatable: true,
      signal: this.#closed,
    });
    if (answer.ok && typeof answer.data === "string") this.criteria = answer.data;
    else if (answer.ok || answer.message !== "") {
      void messages.alert(texts.ERROR, texts.UNEXPECTED_UNKNOWN_ERROR);
    }
  });
}
