import { observeFields } from "../core/observeFields.ts";
import { uuid } from "../core/uuid.ts";
import type { Texts } from "../text/texts.ts";

const TOAST_MS = 2000;
const NOTICE_MS = 4000;

export type MessageButton = {
  readonly id: string;
  readonly text: string;
  readonly className?: string;
};

/** A checkbox in a message box. */
export interface MessageOption {
  readonly text: string;
  isChecked: boolean;
}

type MessageBoxContent = {
  readonly id: string;
  readonly title: string;
  /** May contain simple markup, such as line breaks. */
  readonly message: string;
  readonly buttons: readonly MessageButton[];
  readonly className: string;
  /** With true, the user must choose one of the buttons, and other messages can't replace this one. */
  readonly requiresAnswer?: boolean;
  /** Must be an observable object, because the checkbox changes it. */
  readonly option?: MessageOption;
  readonly resolve: (answer: string | undefined) => void;
};

/** Shows short messages to the user. There is at most one box and one toast at a time. */
export class Messages {
  readonly #texts: () => Texts;
  #toastTimer: ReturnType<typeof setTimeout> | undefined;
  box: MessageBoxContent | undefined = undefined;
  currentToast: { readonly message: string; readonly target?: Element } | undefined = undefined;

  constructor(texts: () => Texts) {
    this.#texts = texts;
    observeFields(this);
  }

  /**
   * Shows a message with an OK button. Returns the id of the tapped button: `ok`, or one of `buttons`.
   * Undefined if the message was closed in another way.
   */
  alert(
    title: string,
    message: string,
    { buttons = [] }: { buttons?: readonly MessageButton[] } = {},
  ): Promise<string | undefined> {
    const ok = { id: "ok", text: this.#texts().IDS_BTN_OK_O, className: "applyBtn" };
    return this.#openBox({
      title,
      message,
      buttons: [ok, ...buttons],
      className:
        "primary-background-color primary-alternate-font-color orvane-alert orvane-dialog orvaneLink orvane-message-box",
    });
  }

  /** Like `alert`, but without the OK button. */
  ask(
    title: string,
    message: string,
    buttons: readonly MessageButton[],
    {
      className = "primary-background-color primary-font-color orvane-dialog orvane-message-box",
      ...more
    }: { className?: string; requiresAnswer?: boolean; option?: MessageOption } = {},
  ): Promise<string | undefined> {
    return this.#openBox({ title, message, buttons, className, ...more });
  }

  /** Their ids are `no` and `yes`. */
  get noAndYesButtons(): readonly MessageButton[] {
    const texts = this.#texts();
    return [
      { id: "no", text: texts.IDS_NO, className: "cancelBtn" },
      { id: "yes", text: texts.IDS_YES, className: "applyBtn" },
    ];
  }

  /** Returns true only if the user taps Yes. */
  async confirm(title: string, message: string): Promise<boolean> {
    const answer = await this.#openBox({
      title,
      message,
      buttons: this.noAndYesButtons,
      className:
        "primary-background-color primary-alternate-font-color orvane-confirm orvane-dialog",
    });
    return answer === "yes";
  }

  /**
   * Asks whether to discard unfinished work. Returns true only if the user agrees. If the work may be out of
   * view, `title` says where it is.
   */
  async confirmDiscard(title = ""): Promise<boolean> {
    const texts = this.#texts();
    const buttons = [
      // The first button has the focus, so that pressing Enter too quickly discards nothing.
      { id: "keep", text: texts.KEEP_EDITING, className: "applyBtn" },
      { id: "discard", text: texts.DISCARD },
    ];
    return (await this.ask(title, texts.DISCARD_CHANGES, buttons)) === "discard";
  }

  /** Closes the open box, if there is one. `answer` is the id of a button. */
  closeBox(answer?: string): void {
    const { box } = this;
    this.box = undefined;
    box?.resolve(answer);
  }

  /** Shows a message beside the target for a moment. Without a target, shows nothing. */
  showToastBeside(message: string, durationMs?: number, target?: Element | null): void {
    if (target) this.#showToast({ message, target }, durationMs || TOAST_MS);
  }

  /** Shows a message at the bottom of the screen for a few seconds. */
  showBottomToast(message: string): void {
    this.#showToast({ message }, NOTICE_MS);
  }

  #showToast(toast: NonNullable<Messages["currentToast"]>, durationMs: number): void {
    clearTimeout(this.#toastTimer);
    this.currentToast = toast;
    this.#toastTimer = setTimeout(this.#hideToast, durationMs);
  }

  #openBox(content: Omit<MessageBoxContent, "id" | "resolve">): Promise<string | undefined> {
    if (this.box?.requiresAnswer) return Promise.resolve(undefined);
    this.closeBox();
    return new Promise((resolve) => {
      this.box = { ...content, id: uuid(), resolve };
    });
  }

  readonly #hideToast = (): void => {
    this.currentToast = undefined;
  };
}

/** Escapes a name or another text from a user, so that a message shows it exactly as it was written. */
export function escapeMarkup(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
}
