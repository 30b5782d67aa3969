import type { App } from "../app/App.ts";
import { Panel, type PanelPage } from "../ui/panel/Panel.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Anchor } from "../widgets/WidgetHost.ts";
import type { InteractionCard } from "./Interaction.ts";

/** What a widget shows, how it is set up, and what can be done with it. Its first page is itself. */
export class WidgetCard implements InteractionCard, PanelPage {
  readonly #app: App;
  readonly name = "widgetInfo";
  readonly widget: Widget;
  readonly anchor: Anchor;
  readonly panel = new Panel(this);

  constructor(app: App, widget: Widget, anchor: Anchor) {
    this.#app = app;
    this.widget = widget;
    this.anchor = anchor;
  }

  get title(): string {
    return this.widget.title || this.#app.texts.IDS_BTN_SHOW_DETAILS_D;
  }
}
