import { Cell } from "../../../shared/grid-cells/Cell.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import type { MemberLook, MemberSign } from "./describeCell.ts";

/**
 * Members that have others below them get an arrow, and those above the row's own are greyed. Where
 * there is no room for a whole name, its end stands by itself.
 */
export class MemberCell extends Cell<MemberLook> {
  #arrow: HTMLElement | undefined;
  readonly #name = document.createElement("span");
  #parts: HTMLElement | undefined;
  #start: HTMLElement | undefined;
  #end: HTMLElement | undefined;
  #sign: MemberSign | undefined;
  #shownEnd: string | undefined;
  #whole: string | null = null;

  protected override drawParts(look: MemberLook | undefined): void {
    const sign = look?.sign;
    const end = look?.end;
    const whole = look?.end === undefined ? null : look.text + look.end;
    if (whole !== this.#whole) {
      // Nobody is to hear the parts one by one.
      this.element.ariaLabel = this.#whole = whole;
      this.#name.dataset.name = whole ?? "";
    }
    const isSame = sign?.arrow === this.#sign?.arrow && sign?.isActive === this.#sign?.isActive;
    if (isSame && end === this.#shownEnd) return;
    this.#sign = sign;
    this.#shownEnd = end;
    if (!sign && end === undefined) {
      this.element.replaceChildren(this.text);
      return;
    }
    const isParted = end !== undefined;
    this.#name.className = classNames(
      "expand-membername",
      sign?.isActive !== false && "is-active",
      isParted && "parted-name",
    );
    // In Arabic and Hebrew, its end stands to the left.
    this.#name.dir = "auto";
    this.#name.ariaHidden = isParted ? "true" : null;
    this.#name.replaceChildren(isParted ? this.#partBefore(end) : this.text);
    this.element.replaceChildren(this.#name);
    if (!sign?.arrow) return;
    this.#arrow ??= document.createElement("span");
    this.#arrow.className = `expand-collapse-icon ${sign.arrow} is-active`;
    this.element.prepend(this.#arrow);
  }

  #partBefore(end: string): HTMLElement {
    this.#parts ??= document.createElement("span");
    this.#start ??= document.createElement("span");
    this.#end ??= document.createElement("span");
    this.#start.append(this.text);
    this.#end.textContent = end;
    this.#parts.replaceChildren(this.#start, this.#end);
    return this.#parts;
  }
}
