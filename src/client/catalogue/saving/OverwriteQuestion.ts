import { observeFields } from "../../../shared/core/observeFields.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";

/** Asks whether to replace a dashboard with the same name. */
export class OverwriteQuestion implements PanelPage {
  readonly name = "overwriteSave";
  readonly panel = new Panel(this);
  /** The server's question whether to replace the other dashboard. It may contain markup. */
  readonly message: string;
  readonly #overwrite: (carryOver: boolean) => void;
  /** Whether the new dashboard gets the notes that users have written about the old one. */
  carryOverNotes = false;

  constructor(message: string, overwrite: (carryOver: boolean) => void) {
    this.message = message;
    this.#overwrite = overwrite;
    observeFields(this);
  }

  setCarryOverNotes(carryOverNotes: boolean): void {
    this.carryOverNotes = carryOverNotes;
  }

  confirmOverwrite(): void {
    this.panel.close();
    this.#overwrite(this.carryOverNotes);
  }
}
