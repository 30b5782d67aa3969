import { normalizeInput } from "../../core/normalizeForSearch.ts";
import { observeFields } from "../../core/observeFields.ts";
import { shareRunningCall } from "../../core/shareRunningCall.ts";
import type { Messages } from "../Messages.ts";
import { Panel, type PanelPage } from "../panel/Panel.ts";

interface Wording {
  readonly kind: "dashboard" | "collection";
  /** The title of the prompt, such as "New Folder". */
  readonly title: string;
  /** The label of the button that submits the name. */
  readonly submitText: string;
  readonly present?: string;
}

/** Asks for the name of a dashboard, a collection or a folder. */
export class NamePrompt implements PanelPage {
  readonly name: string;
  readonly onDismiss: () => Promise<boolean>;
  readonly panel = new Panel(this);
  readonly wording: Wording;
  readonly #submit: (name: string) => Promise<boolean>;
  text: string;

  /** `submit` returns whether the name was accepted. If not, the prompt stays open. */
  constructor(messages: Messages, wording: Wording, submit: (name: string) => Promise<boolean>) {
    this.onDismiss = messages.askToDiscard;
    this.text = wording.present ?? "";
    this.name = `rename${wording.kind}dialog`;
    this.wording = wording;
    this.#submit = submit;
    observeFields(this, { onDismiss: false });
  }

  get isChanged(): boolean {
    return this.text !== (this.wording.present ?? "");
  }

  setText(text: string): void {
    this.text = text;
  }

  readonly submit = shareRunningCall(async () => {
    // An unchanged name is not normalised, because another user may have written it.
    const name = this.isChanged ? normalizeInput(this.text) : this.text;
    if (name === this.wording.present || (await this.#submit(name))) this.panel.close();
  });
}
