import { normalizeInput } from "../../core/normalizeForSearch.ts";
import { observeFields } from "../../core/observeFields.ts";
import { shareRunningCall } from "../../core/shareRunningCall.ts";
import type { Messages } from "../Messages.ts";
import { Panel, type PanelPage } from "../panel/Panel.ts";

interface NamePromptOptions {
  readonly kind: "dashboard" | "collection";
  /** The title of the prompt, such as "New Folder". */
  readonly title: string;
  /** The label of the button that submits the name. */
  readonly submitText: string;
  readonly currentName?: string;
}

/** Asks for the name of a dashboard, a collection or a folder. */
export class NamePrompt implements PanelPage {
  readonly name: string;
  readonly changesOnDismiss: () => Promise<boolean>;
  readonly panel = new Panel(this);
  readonly options: NamePromptOptions;
  readonly #submit: (name: string) => Promise<boolean>;
  text: string;

  /** `submit` returns whether the name was accepted. If not, the prompt stays open. */
  constructor(
    messages: Messages,
    options: NamePromptOptions,
    submit: (name: string) => Promise<boolean>,
  ) {
    this.changesOnDismiss = messages.confirmDiscard;
    this.text = options.currentName ?? "";
    this.name = `rename${options.kind}dialog`;
    this.options = options;
    this.#submit = submit;
    observeFields(this, { changesOnDismiss: false });
  }

  get isChanged(): boolean {
    return this.text !== (this.options.currentName ?? "");
  }

  setText(text: string): void {
    this.text = text;
  }

  readonly submit = shareRunningCall(async () => {
    // Normalising an unchanged name could change it, because another user may have written it.
    const name = this.isChanged ? normalizeInput(this.text) : this.text;
    if (name === this.options.currentName || (await this.#submit(name))) this.panel.close();
  });
}
