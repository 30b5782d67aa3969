import { Cell } from "../../../shared/grid-cells/Cell.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import type { MemberLook, NameLook } from "./describeCell.ts";

/**
 * A cell that may contain a member's name. The name can have an arrow that expands the row. If it is too
 * long, it is shortened in the middle: its end is a separate element.
 */
export class MemberCell extends Cell<MemberLook> {
  #arrow: HTMLElement | undefined;
  #name: HTMLElement | undefined;
  #start: HTMLElement | undefined;
  #end: HTMLElement | undefined;
  #nameLook: NameLook | undefined;
  #shownEnd: string | undefined;
  #label: string | null = null;

  protected override drawParts(look: MemberLook | undefined): void {
    const nameLook = look?.nameLook;
    const end = look?.end;
    // A shortened name consists of two elements. Without this label, screen readers would read a word that is
    // divided between them as two words.
    const label = end ? look.text + end : null;
    if (label !== this.#label) this.element.ariaLabel = this.#label = label;
    const isSame =
      nameLook?.arrow === this.#nameLook?.arrow && nameLook?.isActive === this.#nameLook?.isActive;
    if (isSame && end === this.#shownEnd) return;
    this.#nameLook = nameLook;
    this.#shownEnd = end;
    if (!nameLook && end === undefined) {
      this.element.replaceChildren(this.text);
      return;
    }
    this.#name ??= document.createElement("span");
    const isShortened = end !== undefined;
    this.#name.className = classNames(
      "expand-membername",
      nameLook?.isActive !== false && "is-active",
      isShortened && "parted-name",
    );
    // In Arabic and Hebrew, the end of a name is on the left.
    this.#name.dir = "auto";
    this.#name.replaceChildren(...(isShortened ? this.#createNameParts(end) : [this.text]));
    this.element.replaceChildren(this.#name);
    if (!nameLook?.arrow) return;
    this.#arrow ??= document.createElement("span");
    this.#arrow.className = `expand-collapse-icon ${nameLook.arrow} is-active`;
    this.element.prepend(this.#arrow);
  }

  #createNameParts(end: string): readonly HTMLElement[] {
    this.#start ??= document.createElement("span");
    this.#end ??= document.createElement("span");
    this.#start.append(this.text);
    this.#end.textContent = end;
    return [this.#start, this.#end];
  }
}
