import { observeFields } from "../../../shared/core/observeFields.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { Draft } from "../Draft.ts";
import type { DashboardInformation } from "./DashboardInformation.ts";

/** Asks for something about the dashboard. Only its Cancel gives up what was written. */
export class EditPopup implements PanelPage {
  readonly #information: DashboardInformation;
  readonly name = "editpopup";
  readonly panel = new Panel(this);
  readonly draft: Draft;
  #isSaving = false;

  constructor(information: DashboardInformation, draft: Draft) {
    this.#information = information;
    this.draft = draft;
    observeFields(this);
  }

  async save(): Promise<void> {
    if (this.#isSaving) return;
    this.#isSaving = true;
    const isSaved = await this.#information.save(this.draft);
    this.#isSaving = false;
    if (isSaved) this.panel.close();
  }

  cancel(): void {
    this.#information.drop(this.draft);
    this.panel.close();
  }
}
