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

/** Something that the user can tick beside an answer. */
export interface MessageOption {
  readonly text: string;
  isChecked: boolean;
}

type MessageBoxContent = {
  /** Tells it from the one whose place it has taken. */
  readonly id: string;
  readonly title: string;
  /** May hold simple markup, such as line breaks. */
  readonly message: string;
  readonly buttons: readonly MessageButton[];
  readonly className: string;
  /** Only its buttons and its owner close it: what it asks can't be left open. */
  readonly isFirm?: boolean;
  /** It is to be observable. */
  readonly option?: MessageOption;
  readonly settle: (answer: string | undefined) => void;
};

/** Short messages to the user: at most one box and one toast at a time. */
export class Messages {
  readonly #texts: () => Texts;
  #toastTimer: ReturnType<typeof setTimeout> | undefined;
  box: MessageBoxContent | undefined = undefined;
  toastOnShow: { readonly message: string; readonly target?: Element } | undefined = undefined;

  constructor(texts: () => Texts) {
    this.#texts = texts;
    observeFields(this);
  }

  /**
   * Gives the id of the button that was tapped, `ok` or one of the caller's; nothing when the box
   * was closed in another way.
   */
  alert(
    title: string,
    message: string,
    { buttons = [] }: { buttons?: readonly MessageButton[] } = {},
  ): Promise<string | undefined> {
    const ok = { id: "ok", text: this.#texts().IDS_BTN_OK_O, className: "applyBtn" };
    return this.#ask({
      title,
      message,
      buttons: [ok, ...buttons],
      className:
        "primary-background-color primary-alternate-font-color orvane-alert orvane-dialog orvaneLink orvane-message-box",
    });
  }

  /** Puts a question with buttons of the caller's own. */
  ask(
    title: string,
    message: string,
    buttons: readonly MessageButton[],
    {
      className = "primary-background-color primary-font-color orvane-dialog orvane-message-box",
      ...more
    }: { className?: string; isFirm?: boolean; option?: MessageOption } = {},
  ): Promise<string | undefined> {
    return this.#ask({ title, message, buttons, className, ...more });
  }

  /** With the ids `no` and `yes`. */
  get noAndYes(): readonly MessageButton[] {
    const texts = this.#texts();
    return [
      { id: "no", text: texts.IDS_NO, className: "cancelBtn" },
      { id: "yes", text: texts.IDS_YES, className: "applyBtn" },
    ];
  }

  /** True only for the answer Yes. */
  async confirm(
    title: string,
    message: string,
    {
      className = "primary-background-color primary-alternate-font-color orvane-confirm orvane-dialog",
    }: { className?: string } = {},
  ): Promise<boolean> {
    const buttons = this.noAndYes;
    return (await this.#ask({ title, message, buttons, className })) === "yes";
  }

  /**
   * Asks before unfinished work is given up, on whatever way out. True only if the user wants that:
   * with any other answer he or she goes on where the work is. The title says where that is, if
   * it may be out of sight.
   */
  async askToDiscard(title = ""): Promise<boolean> {
    const texts = this.#texts();
    const buttons = [
      // The first one has the focus, and a hasty Enter must lose nothing.
      { id: "keep", text: texts.KEEP_EDITING, className: "applyBtn" },
      { id: "discard", text: texts.DISCARD },
    ];
    return (await this.ask(title, texts.DISCARD_CHANGES, buttons)) === "discard";
  }

  /** Closes the open box, if there is one, with the answer of a button or without. */
  closeBox(answer?: string): void {
    const { box } = this;
    this.box = undefined;
    box?.settle(answer);
  }

  /** Shows a message beside the target for a moment; without a target it shows nothing. */
  toast(message: string, durationMs?: number, target?: Element | null): void {
    if (target) this.#showToast({ message, target }, durationMs || TOAST_MS);
  }

  /** Says at the foot of the screen that something is done. Nobody has to answer. */
  tell(message: string): void {
    this.#showToast({ message }, NOTICE_MS);
  }

  #showToast(toast: NonNullable<Messages["toastOnShow"]>, durationMs: number): void {
    clearTimeout(this.#toastTimer);
    this.toastOnShow = toast;
    this.#toastTimer = setTimeout(this.#endToast, durationMs);
  }

  #ask(content: Omit<MessageBoxContent, "id" | "settle">): Promise<string | undefined> {
    if (this.box?.isFirm) return Promise.resolve(undefined);
    this.closeBox();
    return new Promise((settle) => {
      this.box = { ...content, id: uuid(), settle };
    });
  }

  readonly #endToast = (): void => {
    this.toastOnShow = undefined;
  };
}

/** A name or other text of a user, so that a message shows it as it is written. */
export function escapeMarkup(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
}
