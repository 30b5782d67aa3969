import { bareAddress } from "../../shared/core/links.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { RequestFields } from "../connection/Connection.ts";

export type ResourceKind = "photo" | "link";
type DraftKind = ResourceKind | "comment" | "description";

/** A draft as it was sent last, and how many like it there were before. */
interface Sent {
  readonly content: string;
  readonly count: number;
}

/** A draft as the history keeps it, where a photo has no place. */
export interface KeptDraft {
  readonly kind: DraftKind;
  /** The text that it changes. */
  readonly begun?: string;
  readonly text?: string;
  readonly title?: string;
  readonly link?: string;
  readonly sent?: Sent | undefined;
}

/** What somebody is writing. It stays until it was sent or given up, whatever is closed meanwhile. */
export class Draft {
  readonly #remember: () => void;
  readonly #begun: string;
  kind: DraftKind;
  /** The one that a comment would be, were it a resource. */
  resourceKind: ResourceKind;
  title: string;
  link: string;
  /** The comment, or what is said of a resource. */
  text: string;
  photo: File | undefined = undefined;
  sent: Sent | undefined;

  /** `remember` is called after each change. */
  constructor(
    remember: () => void,
    { kind, begun = "", text = begun, title = "", link = "", sent }: KeptDraft,
  ) {
    this.#remember = remember;
    this.#begun = begun;
    this.kind = kind;
    this.resourceKind = kind === "link" ? "link" : "photo";
    this.text = text;
    this.title = title;
    this.link = link;
    this.sent = sent;
    observeFields(this);
  }

  /** Something would be lost with it. */
  get isChanged(): boolean {
    const { link, photo, text, title } = this;
    return text !== this.#begun || title !== "" || link !== "" || photo !== undefined;
  }

  get kept(): KeptDraft {
    const { kind, link, sent, text, title } = this;
    return { kind, begun: this.#begun, text, title, link, sent };
  }

  /** Its answer may get lost, and the page with it. */
  noteSent(sent: Sent): void {
    this.sent = sent;
    this.#remember();
  }

  setTitle(title: string): void {
    this.title = title;
    this.#remember();
  }

  setLink(link: string): void {
    this.link = link;
    this.#remember();
  }

  setText(text: string): void {
    this.text = text;
    this.#remember();
  }

  setItemType(type: "resource" | "comment"): void {
    this.kind = type === "resource" ? this.resourceKind : type;
  }

  setResourceKind(kind: ResourceKind): void {
    this.resourceKind = kind;
    this.kind = kind;
  }

  /** As the server wants it. */
  get fields(): RequestFields {
    const { kind, link, photo, text, title } = this;
    if (kind === "description") return { dashboardDescription: text };
    if (kind === "comment") return { commentText: text };
    const resource = { resourceTitle: title, resourceDescription: text };
    return kind === "link"
      ? { ...resource, resourceLinkUrl: bareAddress(link) }
      : { ...resource, resourceUploadedFile: photo?.name };
  }
}
