import { observeFields } from "../../../shared/core/observeFields.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";

/** Asks whether a dashboard with the same name is to be replaced. */
export class OverwriteQuestion implements PanelPage {
  readonly name = "overwriteSave";
  readonly panel = new Panel(this);
  /** The server's own words. */
  readonly message: string;
  readonly #overwrite: (carryOver: boolean) => void;
  /** What people know about the old dashboard is kept with the new one. */
  carryOver = false;

  constructor(message: string, overwrite: (carryOver: boolean) => void) {
    this.message = message;
    this.#overwrite = overwrite;
    observeFields(this);
  }

  setCarryOver(carryOver: boolean): void {
    this.carryOver = carryOver;
  }

  overwrite(): void {
    this.panel.close();
    this.#overwrite(this.carryOver);
  }
}
