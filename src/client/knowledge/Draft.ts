import { makeAutoObservable, observableRef } from "mobx";
import type { RequestFields } from "../connection/Connection.ts";

export type ResourceKind = "photo" | "link";
type DraftKind = ResourceKind | "comment" | "description";

/** What somebody is writing. It stays until it was sent or given up, whatever is closed meanwhile. */
export class Draft {
  kind: DraftKind;
  /** The one that a comment would be, were it a resource. */
  resourceKind: ResourceKind = "photo";
  title = "";
  link = "";
  /** The comment, or what is said of a resource. */
  text: string;
  photo: File | undefined = undefined;

  constructor(kind: DraftKind, text = "") {
    this.kind = kind;
    this.text = text;
    makeAutoObservable(this, { photo: observableRef }, { autoBind: true });
  }

  setTitle(title: string): void {
    this.title = title;
  }

  setLink(link: string): void {
    this.link = link;
  }

  setText(text: string): void {
    this.text = text;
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
      ? { ...resource, resourceLinkUrl: link }
      : { ...resource, resourceUploadedFile: photo?.name };
  }
}
