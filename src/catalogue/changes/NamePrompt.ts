import { makeAutoObservable } from "mobx";
import type { Messages } from "../../ui/Messages.ts";
import { Panel, type PanelPage } from "../../ui/panel/Panel.ts";

const FORBIDDEN = /[$&+\\;=@#?/":']/;

interface Wording {
  /** What gets the name. */
  readonly title: string;
  /** The label of the button that sends it. */
  readonly submitText: string;
  /** The present name, if there is one. */
  readonly placeholder?: string;
}

/** What is said of names that can't be given. */
export interface NameRefusals {
  readonly forbidden: string;
  readonly empty: string;
}

/** Whether folders and dashboards may have the name. If not, the user is told. */
export function checkName(name: string, refusals: NameRefusals, messages: Messages): boolean {
  const refusal = name === "" ? refusals.empty : FORBIDDEN.test(name) && refusals.forbidden;
  if (refusal) void messages.alert("", refusal);
  return !refusal;
}

/** Asks for the name of a folder or dashboard. */
export class NamePrompt implements PanelPage {
  readonly name = "renamedashboarddialog";
  readonly onDismiss = "drop";
  readonly panel = new Panel(this);
  readonly wording: Wording;
  readonly #submit: (name: string) => Promise<boolean>;
  #isSending = false;
  text = "";

  /** What the name is for tells whether it went well. If not, the prompt keeps it. */
  constructor(wording: Wording, submit: (name: string) => Promise<boolean>) {
    this.wording = wording;
    this.#submit = submit;
    makeAutoObservable(this, { panel: false, wording: false }, { autoBind: true });
  }

  setText(text: string): void {
    this.text = text;
  }

  async submit(): Promise<void> {
    if (this.#isSending) return;
    this.#isSending = true;
    const isDone = await this.#submit(this.text);
    this.#isSending = false;
    if (isDone) this.panel.close();
  }
}
