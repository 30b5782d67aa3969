import type { Panel, PanelPage } from "../../shared/ui/panel/Panel.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Anchor } from "../widgets/WidgetHost.ts";

/** What changes one widget. It is a page of that widget's card, or has a card of its own. */
export interface WidgetDialog extends PanelPage {
  readonly widget: Widget;
  readonly panel: Panel;
}

export interface DialogOptions {
  /** That of the card whose page the dialog is. Without it the dialog has a panel of its own. */
  readonly panel?: Panel;
  /** What the same button has opened before. */
  readonly previous?: WidgetDialog | undefined;
}

/** A dialog in a card of its own, beside what was tapped. */
export class DialogCard {
  readonly dialog: WidgetDialog;
  readonly anchor: Anchor;
  /** Sets how wide the card is. */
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
