import type { Panel, PanelPage } from "../../shared/ui/panel/Panel.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Anchor } from "../widgets/WidgetHost.ts";

/** A dialog that changes one widget. It has its own card, or is a page in the card of that widget. */
export interface WidgetDialog extends PanelPage {
  readonly widget: Widget;
  readonly panel: Panel;
}

export interface DialogOptions {
  /**
   * The panel of the widget's card, if the dialog is a page in it. By default, the dialog has its own panel.
   */
  readonly panel?: Panel;
  /** The dialog that the same button has opened before. */
  readonly previousDialog?: WidgetDialog | undefined;
}

/** The card of a dialog that isn't a page in the widget's card. It opens beside what the user has tapped. */
export class DialogCard {
  readonly dialog: WidgetDialog;
  readonly anchor: Anchor;
  /** The CSS class that sets the width of the card. */
  readonly className: string | undefined;

  constructor(dialog: WidgetDialog, anchor: Anchor, className?: string) {
    this.dialog = dialog;
    this.anchor = anchor;
    this.className = className;
  }

  get widget(): Widget {
    return this.dialog.widget;
  }

  get panel(): Panel {
    return this.dialog.panel;
  }
}
