import { observeFields } from "../../../shared/core/observeFields.ts";
import { shareRunningCall } from "../../../shared/core/shareRunningCall.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { Draft } from "../Draft.ts";
import type { DashboardInformation } from "./DashboardInformation.ts";

/**
 * The dialog in which the user writes a comment, a description or a resource. If it is closed without its
 * Cancel button, the draft remains.
 */
export class EditPopup implements PanelPage {
  readonly #information: DashboardInformation;
  readonly name = "editpopup";
  readonly panel = new Panel(this);
  readonly draft: Draft;

  constructor(information: DashboardInformation, draft: Draft) {
    this.#information = information;
    this.draft = draft;
    observeFields(this);
  }

  readonly save = shareRunningCall(async () => {
    if (await this.#information.saveDraft(this.draft)) this.panel.close();
  });

  cancel(): void {
    this.#information.discardDraft(this.draft);
    this.panel.close();
  }
}
