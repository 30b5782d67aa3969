import { Cell } from "./Cell.ts";
import type { MemberLook, MemberSign } from "./describeCell.ts";

/** Members that have others below them get an arrow, and those above the row's own are greyed. */
export class MemberCell extends Cell<MemberLook> {
  #arrow: HTMLElement | undefined;
  #name: HTMLElement | undefined;
  #sign: MemberSign | undefined;

  protected override drawParts(look: MemberLook | undefined): void {
    const sign = look?.sign;
    if (sign?.arrow === this.#sign?.arrow && sign?.isActive === this.#sign?.isActive) return;
    this.#sign = sign;
    if (!sign) {
      this.element.replaceChildren(this.text);
      return;
    }
    this.#name ??= document.createElement("span");
    this.#name.className = `expand-membername${sign.isActive ? " is-active" : ""}`;
    this.#name.append(this.text);
    this.element.replaceChildren(this.#name);
    if (!sign.arrow) return;
    this.#arrow ??= document.createElement("span");
    this.#arrow.className = `expand-collapse-icon ${sign.arrow} is-active`;
    this.element.prepend(this.#arrow);
  }
}
