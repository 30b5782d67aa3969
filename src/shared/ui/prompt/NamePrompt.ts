import { asMeant } from "../../core/fold.ts";
import { observeFields } from "../../core/observeFields.ts";
import { oneAtATime } from "../../core/oneAtATime.ts";
import type { Messages } from "../Messages.ts";
import { Panel, type PanelPage } from "../panel/Panel.ts";

interface Wording {
  readonly kind: "dashboard" | "collection";
  /** What gets the name. */
  readonly title: string;
  /** The label of the button that sends it. */
  readonly submitText: string;
  /** The present name, if there is one. */
  readonly present?: string;
}

/** Asks for the name of something that the server keeps, or of a folder for it. */
export class NamePrompt implements PanelPage {
  readonly name: string;
  readonly onDismiss: () => Promise<boolean>;
  readonly panel = new Panel(this);
  readonly wording: Wording;
  readonly #submit: (name: string) => Promise<boolean>;
  text: string;

  /** What the name is for tells whether it went well. If not, the prompt keeps it. */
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

  readonly submit = oneAtATime(async () => {
    // What nobody has changed stays as others have written it.
    const name = this.isChanged ? asMeant(this.text) : this.text;
    if (name === this.wording.present || (await this.#submit(name))) this.panel.close();
  });
}
