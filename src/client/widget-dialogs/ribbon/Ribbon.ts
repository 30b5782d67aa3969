import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import { getWidgetTypeConfig } from "../../connection/WidgetTypeConfigs.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Anchor } from "../../widgets/WidgetHost.ts";
import { DialogCard, type WidgetDialog } from "../DialogCard.ts";
import { RIBBON_BUTTONS, type RibbonButton } from "./buttons.ts";

/** Below a dashboard in explore mode: all that can be changed of the widget in view. */
export class Ribbon {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  /** The last dialog of each button. */
  readonly #dialogs = new Map<string, WidgetDialog>();

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    observeFields(this);
  }

  get isShown(): boolean {
    const { description, isExplored, isReadOnly } = this.#dashboard;
    return isExplored && description.isExploreView === true && !isReadOnly;
  }

  /** Where several are in view, the first one. */
  get widget(): Widget | undefined {
    return this.#dashboard.layout.visibleWidgets[0];
  }

  get buttons(): readonly RibbonButton[] {
    const configs = this.#app.session.response?.widgetTypeConfigs;
    const config = getWidgetTypeConfig(configs, this.widget?.kind ?? "") ?? {};
    return RIBBON_BUTTONS.filter(({ isOffered }) => isOffered(config));
  }

  /**
   * Not as long as the widget loads, or something else is being done with it. One that can't be
   * loaded as it is may load with other dates or as another type.
   */
  canOpen({ isReady = () => true }: RibbonButton): boolean {
    const { widget } = this;
    const { disabled, loadStateOf } = this.#dashboard;
    if (!widget || disabled.drilling) return false;
    const hasFailed = typeof loadStateOf(widget) === "object";
    return (widget.isLoaded || hasFailed) && isReady(widget);
  }

  /** The button whose dialog is open. */
  get openId(): string | undefined {
    const card = this.#dashboard.interaction.cardOf(DialogCard);
    const isOpen = ({ id }: RibbonButton) => this.#dialogs.get(id) === card?.dialog;
    return card && RIBBON_BUTTONS.find(isOpen)?.id;
  }

  spawnDialog({ id, cardClassName, Dialog }: RibbonButton, anchor: Anchor): void {
    if (!this.widget) return;
    const previous = this.#dialogs.get(id);
    const dialog = new Dialog(this.#app, this.#dashboard, this.widget, { previous });
    this.#dialogs.set(id, dialog);
    this.#dashboard.interaction.openDialog(dialog, anchor, cardClassName);
  }
}
