import { makeAutoObservable } from "mobx";
import { Panel, type PanelPage } from "../../../ui/panel/Panel.ts";

interface Options {
  readonly title: string;
  readonly submitText: string;
  /** True closes the prompt; otherwise the name stays there to be changed. */
  readonly submit: (name: string) => Promise<boolean>;
}

/** Asks for the name of a folder or collection. */
export class NamePrompt implements PanelPage {
  readonly name = "renamecollectiondialog";
  readonly onDismiss = "drop";
  readonly panel = new Panel(this);
  readonly options: Options;
  text = "";

  constructor(options: Options) {
    this.options = options;
    makeAutoObservable(this, { panel: false, options: false }, { autoBind: true });
  }

  change(text: string): void {
    this.text = text;
  }

  async submit(): Promise<void> {
    if (await this.options.submit(this.text)) this.panel.close();
  }
}
