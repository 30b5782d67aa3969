import { uuid } from "../../../shared/core/uuid.ts";
import { Cell } from "../../../shared/grid-cells/Cell.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import {
  buildPointLabels,
  buildSparklineStyle,
  formatAllPoints,
  makeSparklinePath,
} from "./sparklines.ts";
import type { MemberControls, Sparkline, WidgetCellLook } from "./WidgetCellLook.ts";

/** A cell that can contain a text, the name of a row with its controls, a small chart, or a barcode icon. */
export class WidgetCell extends Cell<WidgetCellLook> {
  #member: MemberControls | undefined;
  #sparkline: Sparkline | undefined;
  #isBarcode = false;
  #chart: SVGSVGElement | undefined;

  protected override drawParts(look: WidgetCellLook | undefined): void {
    const { memberControls, sparkline, isBarcode = false } = look ?? {};
    const isSame =
      hasSameControls(memberControls, this.#member) &&
      sparkline === this.#sparkline &&
      isBarcode === this.#isBarcode;
    if (isSame) return;
    this.#member = memberControls;
    this.#sparkline = sparkline;
    this.#isBarcode = isBarcode;
    if (memberControls) this.element.replaceChildren(...this.#drawMember(memberControls));
    else if (sparkline) this.element.replaceChildren(this.#drawChart(sparkline), this.text);
    else if (isBarcode) this.element.replaceChildren(makeSpan("barcode-icon"), this.text);
    else this.element.replaceChildren(this.text);
  }

  #drawMember({
    isExpanded,
    isChecked,
    hasMenu,
    hasCheckedTotalsButton,
  }: MemberControls): Element[] {
    const parts: Element[] = [];
    const name = makeSpan("cell-pre-left-padding");
    name.append(this.text);
    if (hasCheckedTotalsButton) {
      const control = makeSpan("enable-subtotals-control");
      control.title = getResourceText("IDS_SHOW_SUB_TOTALS");
      parts.push(control);
    }
    if (isExpanded !== undefined)
      parts.push(makeSpan(`open-control${isExpanded ? " is-open" : ""}`));
    if (isChecked !== undefined) {
      const box = document.createElement("input");
      Object.assign(box, { type: "checkbox", tabIndex: -1, className: "grid-checkbox-input" });
      box.checked = isChecked;
      name.id = uuid();
      box.setAttribute("aria-labelledby", name.id);
      parts.push(box);
    }
    parts.push(name);
    if (hasMenu) parts.push(makeSpan("row-group-menu-icon group-menu-icon"));
    return parts;
  }

  #drawChart(sparkline: Sparkline): Element {
    this.#chart ??= document.createElementNS(SVG, "svg");
    this.#chart.role = "img";
    this.#chart.ariaLabel = formatAllPoints(sparkline);
    const path = this.#chart.firstElementChild ?? document.createElementNS(SVG, "path");
    path.setAttribute("d", makeSparklinePath(sparkline));
    path.setAttribute("style", buildSparklineStyle(sparkline.options));
    this.#chart.replaceChildren(path, ...buildPointLabels(sparkline).map(drawLabel));
    return this.#chart;
  }
}

const SVG = "http://www.w3.org/2000/svg";

function drawLabel({
  text,
  left,
  top,
  color,
}: ReturnType<typeof buildPointLabels>[number]): Element {
  const label = document.createElementNS(SVG, "text");
  label.textContent = text;
  label.setAttribute("x", String(left));
  label.setAttribute("y", String(top));
  label.setAttribute("style", color);
  return label;
}

function makeSpan(className: string): HTMLElement {
  const element = document.createElement("span");
  element.className = className;
  return element;
}

function hasSameControls(
  one: MemberControls | undefined,
  other: MemberControls | undefined,
): boolean {
  if (!one || !other) return one === other;
  return (
    one.isExpanded === other.isExpanded &&
    one.isChecked === other.isChecked &&
    one.hasMenu === other.hasMenu &&
    one.hasCheckedTotalsButton === other.hasCheckedTotalsButton
  );
}
