import { trimAddress } from "../../shared/core/links.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { RequestFields } from "../connection/Connection.ts";

export type ResourceKind = "photo" | "link";
type DraftKind = ResourceKind | "comment" | "description";

/**
 * The last attempt to send a draft: its content, and the number of equal items that the server had before. If
 * there are more of them later, the server has saved the draft, even if its answer was lost.
 */
interface SendAttempt {
  readonly content: string;
  readonly count: number;
}

/** A draft in the browser's history, which can't store photos. */
export interface StoredDraft {
  readonly kind: DraftKind;
  /** The text before the user edited it. */
  readonly begun?: string;
  readonly text?: string;
  readonly title?: string;
  readonly link?: string;
  readonly sent?: SendAttempt | undefined;
}

/**
 * A comment, a description or a resource that the user has not saved yet. When its dialog closes, the draft
 * remains.
 */
export class Draft {
  readonly #onChange: () => void;
  readonly #originalText: string;
  kind: DraftKind;
  /** The kind to which the draft returns when the user switches from a comment back to a resource. */
  resourceKind: ResourceKind;
  title: string;
  link: string;
  /** The comment, or the description of a dashboard or a resource. */
  text: string;
  photo: File | undefined = undefined;
  lastAttempt: SendAttempt | undefined;

  constructor(
    onChange: () => void,
    { kind, begun = "", text = begun, title = "", link = "", sent }: StoredDraft,
  ) {
    this.#onChange = onChange;
    this.#originalText = begun;
    this.kind = kind;
    this.resourceKind = kind === "link" ? "link" : "photo";
    this.text = text;
    this.title = title;
    this.link = link;
    this.lastAttempt = sent;
    observeFields(this);
  }

  /** Whether the user would lose anything if the draft was discarded. */
  get isChanged(): boolean {
    const { link, photo, text, title } = this;
    return text !== this.#originalText || title !== "" || link !== "" || photo !== undefined;
  }

  get serialized(): StoredDraft {
    const { kind, link, lastAttempt, text, title } = this;
    return { kind, begun: this.#originalText, text, title, link, sent: lastAttempt };
  }

  /**
   * Call before sending the draft. If the answer is lost, the attempt helps to find out whether the server
   * has saved the draft, even after a reload.
   */
  recordAttempt(attempt: SendAttempt): void {
    this.lastAttempt = attempt;
    this.#onChange();
  }

  setTitle(title: string): void {
    this.title = title;
    this.#onChange();
  }

  setLink(link: string): void {
    this.link = link;
    this.#onChange();
  }

  setText(text: string): void {
    this.text = text;
    this.#onChange();
  }

  setItemType(type: "resource" | "comment"): void {
    this.kind = type === "resource" ? this.resourceKind : type;
  }

  setResourceKind(kind: ResourceKind): void {
    this.resourceKind = kind;
    this.kind = kind;
  }

  get requestFields(): RequestFields {
    const { kind, link, photo, text, title } = this;
    if (kind === "description") return { dashboardDescription: text };
    if (kind === "comment") return { commentText: text };
    const resource = { resourceTitle: title, resourceDescription: text };
    return kind === "link"
      ? { ...resource, resourceLinkUrl: trimAddress(link) }
      : { ...resource, resourceUploadedFile: photo?.name };
  }
}
