import { observeFields } from "../../../shared/core/observeFields.ts";
import { Panel } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetDialog } from "../DialogCard.ts";
import {
  cannotReturnToType,
  listWidgetTypeOptions,
  type WidgetTypeOption,
} from "./widgetTypeOptions.ts";

/** The dialog that changes the type of a widget. When the user taps a type, it is applied at once. */
export class WidgetTypePicker implements WidgetDialog {
  readonly #dashboard: Dashboard;
  readonly name = "widgetTypePicker";
  readonly changesOnDismiss = "drop";
  readonly panel = new Panel(this);
  readonly widget: Widget;
  readonly types: readonly WidgetTypeOption[];
  selectedType: WidgetTypeOption | undefined = undefined;

  constructor({ session, texts }: App, dashboard: Dashboard, widget: Widget) {
    this.#dashboard = dashboard;
    this.widget = widget;
    const configs = session.response?.addWidgetConfigs ?? [];
    this.types = listWidgetTypeOptions(configs, widget.kind, texts);
    observeFields(this);
  }

  get isChanged(): boolean {
    return this.selectedType !== undefined;
  }

  async selectType(type: WidgetTypeOption): Promise<void> {
    if (type.kind === this.widget.kind || !(await this.#confirmOneWayChange()))
      return this.panel.close();
    this.selectedType = type;
    await this.panel.applyAndClose();
  }

  /** If the server refuses the new type, the widget keeps its old one, and the dialog stays open. */
  async apply(): Promise<boolean> {
    const fields = {
      subAction: "switchAnalysisType",
      newWidgetType: this.selectedType?.widgetType,
    };
    const isDone = await this.#dashboard.update(this.widget, { fields, isStoredByServer: true });
    this.selectedType = undefined;
    return isDone;
  }

  async #confirmOneWayChange(): Promise<boolean> {
    const { messages, texts } = this.#dashboard;
    if (!cannotReturnToType(this.widget.kind)) return true;
    return messages.confirm("", texts.CANT_RETURN_TO_ANALYSIS_TYPE_MESSAGE);
  }
}
