import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import { getWidgetTypeConfig } from "../../connection/WidgetTypeConfigs.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Anchor } from "../../widgets/WidgetHost.ts";
import { DialogCard, type WidgetDialog } from "../DialogCard.ts";
import { RIBBON_BUTTONS, type RibbonButton } from "./ribbonButtons.ts";

/**
 * The bar below a dashboard that the user explores. Its buttons open dialogs that change the visible widget.
 */
export class Ribbon {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  /** The last dialog that each button has opened, by the id of the button. */
  readonly #dialogs = new Map<string, WidgetDialog>();

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    observeFields(this);
  }

  get isVisible(): boolean {
    const { description, isExplored, isReadOnly } = this.#dashboard;
    return isExplored && description.isExploreView === true && !isReadOnly;
  }

  get widget(): Widget | undefined {
    return this.#dashboard.layout.visibleWidgets[0];
  }

  get buttons(): readonly RibbonButton[] {
    const configs = this.#app.session.response?.widgetTypeConfigs;
    const config = getWidgetTypeConfig(configs, this.widget?.kind ?? "") ?? {};
    return RIBBON_BUTTONS.filter(({ isOffered }) => isOffered(config));
  }

  /**
   * Whether the user can open the dialog of a button. False while the widget is loading, or while rows or
   * dates are selected. True if the widget could not be loaded, because it may load with other dates or as
   * another type.
   */
  canOpen({ isReady = () => true }: RibbonButton): boolean {
    const { widget } = this;
    const { disabledActions, loadStateOf } = this.#dashboard;
    if (!widget || disabledActions.drilling) return false;
    const hasFailed = typeof loadStateOf(widget) === "object";
    return (widget.isLoaded || hasFailed) && isReady(widget);
  }

  get activeButtonId(): string | undefined {
    const card = this.#dashboard.interaction.findOpenCard(DialogCard);
    const isOpen = ({ id }: RibbonButton) => this.#dialogs.get(id) === card?.dialog;
    return card && RIBBON_BUTTONS.find(isOpen)?.id;
  }

  openDialog({ id, cardClassName, DialogClass }: RibbonButton, anchor: Anchor): void {
    if (!this.widget) return;
    const previousDialog = this.#dialogs.get(id);
    const dialog = new DialogClass(this.#app, this.#dashboard, this.widget, { previousDialog });
    this.#dialogs.set(id, dialog);
    this.#dashboard.interaction.openDialogCard(dialog, anchor, cardClassName);
  }
}
